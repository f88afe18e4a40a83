/** What a server's own address lacks, by how it ends: the pages of most servers name no more than "…/v1". */
const MISSING_PATHS: readonly [end: RegExp, path: string][] = [
  [/^https?:\/\/[^/?#]+$/i, "/v1/chat/completions"],
  [/^[^?#]+\/v1$/i, "/chat/completions"],
];

/** An address as a reader types it, ready to be asked; undefined for anything but http and https. */
export function typedAddress(text: string | undefined): string | undefined {
  const address = text?.trim().replace(/\/+$/, "") ?? "";
  if (!/^https?:\/\//i.test(address) || !URL.canParse(address)) return undefined;
  const [, path = ""] = MISSING_PATHS.find(([end]) => end.test(address)) ?? [];
  return address + path;
}
