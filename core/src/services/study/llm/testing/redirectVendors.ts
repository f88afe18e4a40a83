import { vi } from "vitest";
import { VENDORS } from "../providers/vendors.ts";

/** Sends what is meant for a cloud vendor to a server on this computer; gives the addresses that were asked. */
export function redirectVendors(origin: string): string[] {
  const asked: string[] = [];
  const send = globalThis.fetch;
  vi.stubGlobal("fetch", (address: string, init?: RequestInit) => {
    asked.push(address);
    const vendor = Object.values(VENDORS).find(({ host }) => address.startsWith(host));
    return send(vendor ? address.replace(vendor.host, origin) : address, init);
  });
  return asked;
}
