import type { CustomScheme } from "electron";

/**
 * Chromium opens no page of a scheme it doesn't know. `app://name/x` therefore travels as `https://name.internal/x`,
 * an address that leads nowhere and is answered by the shell; other schemes of the program keep their name in front:
 * `https://media.name.internal/x`. Only the browser sees these addresses, the main process never does.
 */
const SUFFIX = ".internal";
const ADDRESS = /^([a-z][a-z0-9+.-]*):\/\/([^/?#]*)(.*)$/is;

const schemes = new Map<string, NonNullable<CustomScheme["privileges"]>>();
let pageScheme: string | undefined;

export function registerSchemesAsPrivileged(list: CustomScheme[]): void {
  schemes.clear();
  for (const { scheme, privileges } of list) schemes.set(scheme, privileges ?? {});
}

/** Names the scheme of the window's own page, which gets the shortest web addresses. */
export function setPageScheme(address: string): void {
  const scheme = schemeOf(address);
  if (schemes.has(scheme)) pageScheme = scheme;
}

export function schemeOf(address: string): string {
  return address.slice(0, Math.max(address.indexOf(":"), 0)).toLowerCase();
}

export function isCustom(address: string): boolean {
  return schemes.has(schemeOf(address));
}

/** The start of a scheme's web addresses, with the host left open: `https://media.*.internal`. */
function webPattern(scheme: string): string {
  return scheme === pageScheme ? `https://*${SUFFIX}` : `https://${scheme}.*${SUFFIX}`;
}

export function toWeb(address: string): string {
  const [, scheme = "", host = "", rest = ""] = ADDRESS.exec(address) ?? [];
  return schemes.has(scheme.toLowerCase()) ? webPattern(scheme.toLowerCase()).replace("*", host) + rest : address;
}

export function fromWeb(address: string): string {
  const [, scheme, host = "", rest = ""] = ADDRESS.exec(address) ?? [];
  if (scheme !== "https" || !host.endsWith(SUFFIX)) return address;
  const [first = "", ...others] = host.slice(0, -SUFFIX.length).split(".");
  if (others.length === 0) return pageScheme ? `${pageScheme}://${first}${rest}` : address;
  return schemes.has(first) ? `${first}://${others.join(".")}${rest}` : address;
}

/** The origin of an address, also for the program's own schemes, for which `URL.origin` gives "null". */
export function originOf(address: string): string {
  const [, scheme, host] = ADDRESS.exec(address) ?? [];
  return scheme ? `${scheme}://${host}` : "null";
}

/** Patterns for the requests of the browser that belong to the program's schemes. */
export function interceptedPatterns(pageAddress: string | undefined): string[] {
  const own = pageAddress && isCustom(pageAddress) ? [`${originOf(toWeb(pageAddress))}/*`] : [];
  const others = [...schemes.keys()].filter((scheme) => scheme !== pageScheme);
  return [...own, ...others.flatMap((scheme) => [`${scheme}://*`, `${webPattern(scheme)}/*`])];
}

export function fetchSchemes(): Record<string, string> {
  const fetchable = [...schemes].filter(([, privileges]) => privileges.supportFetchAPI);
  return Object.fromEntries(fetchable.map(([scheme]) => [scheme, webPattern(scheme)]));
}
