export interface ByteRange {
  start: number;
  /** Inclusive. */
  end: number;
}

/** The first range that a `Range` header asks for; nothing when the whole file is to be sent. */
export function parseRange(header: string, size: number): ByteRange | undefined {
  const match = /bytes=(\d*)-(\d*)/.exec(header);
  if (!match) return undefined;
  const [, first = "", last = ""] = match;
  const isSuffix = first === "" && last !== "";
  const start = isSuffix ? Math.max(0, size - Number(last)) : Number(first);
  const end = isSuffix || last === "" ? size - 1 : Math.min(Number(last), size - 1);
  return start > end || start >= size ? undefined : { start, end };
}
