/** Checks an address for the system browser: any scheme but HTTP could start programs. */
export function httpTarget(url: string): URL {
  const target = new URL(url);
  if (target.protocol !== "http:" && target.protocol !== "https:") {
    throw new Error(`oauth: refusing to open a ${target.protocol} URL`);
  }
  return target;
}
