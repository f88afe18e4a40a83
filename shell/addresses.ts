import type { CustomScheme } from "electron";

/**
 * Chromium opens no page of a scheme it doesn't know. `app://name/x` therefore travels as `https://name.internal/x`,
 * an address that leads nowhere and is answered by the shell; other schemes of the program keep their name in front:
 * `https://media.name.internal/x`. Only the browser sees these addresses, the main process never does.
 */
const SUFFIX = ".internal";
const ADDRESS = /^([a-z][a-z0-9+.-]*):\/\/([^/?#]*)(.*)$/is;

const schemes = new Set<string>();
let pageScheme: string | undefined;

export function registerSchemesAsPrivileged(list: CustomScheme[]): void {
  for (const { scheme } of list) schemes.add(scheme);
}

/** The scheme of the window's own page has the shortest web address. */
export function setPageScheme(address: string): void {
  const scheme = schemeOf(address);
  if (schemes.has(scheme)) pageScheme = scheme;
}

export function schemeOf(address: string): string {
  return address.slice(0, address.indexOf(":")).toLowerCase();
}

export function isCustom(address: string): boolean {
  return schemes.has(schemeOf(address));
}

/** A web address, or the start of one (an origin), with the host left open: `https://media.*.internal`. */
function webPattern(scheme: string): string {
  return scheme === pageScheme ? `https://*${SUFFIX}` : `https://${scheme}.*${SUFFIX}`;
}

export function toWeb(address: string): string {
  const [, scheme = "", host = "", rest = ""] = ADDRESS.exec(address) ?? [];
  return schemes.has(scheme.toLowerCase()) ? webPattern(scheme.toLowerCase()).replace("*", host) + rest : address;
}

export function fromWeb(address: string): string {
  const [, , host = "", rest = ""] = ADDRESS.exec(address) ?? [];
  if (!host.endsWith(SUFFIX)) return address;
  const [first = "", ...others] = host.slice(0, -SUFFIX.length).split(".");
  if (others.length === 0) return pageScheme ? `${pageScheme}://${first}${rest}` : address;
  return schemes.has(first) ? `${first}://${others.join(".")}${rest}` : address;
}

/** `URL.origin` is "null" for schemes of the program's own. */
export function originOf(address: string): string {
  const [, scheme, host] = ADDRESS.exec(address) ?? [];
  return scheme ? `${scheme}://${host}` : "null";
}

/** Which requests of the browser belong to the program's schemes. */
export function interceptedPatterns(pageAddress: string | undefined): string[] {
  const own = pageAddress && isCustom(pageAddress) ? [`${originOf(toWeb(pageAddress))}/*`] : [];
  const others = [...schemes].filter((scheme) => scheme !== pageScheme);
  return [...own, ...others.flatMap((scheme) => [`${scheme}://*`, `${webPattern(scheme)}/*`])];
}

export function fetchSchemes(): Record<string, string> {
  return Object.fromEntries([...schemes].map((scheme) => [scheme, webPattern(scheme)]));
}
