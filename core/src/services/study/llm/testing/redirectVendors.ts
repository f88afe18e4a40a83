import { vi } from "vitest";
import { VENDORS } from "../providers/vendors.ts";

/** Sends what is meant for a vendor to the model server, which passes for it; gives the addresses that were asked. */
export function redirectVendors(origin: string): string[] {
  const asked: string[] = [];
  const send = globalThis.fetch;
  vi.stubGlobal("fetch", (address: string, init?: RequestInit) => {
    asked.push(address);
    const [id, vendor] = Object.entries(VENDORS).find(([, { host }]) => address.startsWith(host)) ?? [];
    return send(vendor ? address.replace(vendor.host, `${origin}/${id}`) : address, init);
  });
  return asked;
}
