/** An address as a reader types it, ready to be asked; undefined for anything but http and https. */
export function typedAddress(text: string | undefined): string | undefined {
  const address = text?.trim().replace(/\/+$/, "") ?? "";
  return /^https?:\/\//i.test(address) && URL.canParse(address) ? address : undefined;
}
