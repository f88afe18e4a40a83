import { inflateSync } from "fflate";
import { UnpackedTooLargeError } from "../importErrors.ts";

/** More than any book of the largest accepted size unpacks to. */
const MAX_UNPACKED_BYTES = 256 * 1024 * 1024;

const END_RECORD = 0x06054b50;
const END_RECORD_BYTES = 22;
const MAX_COMMENT_BYTES = 0xffff;
const DIRECTORY_RECORD = 0x02014b50;
const DIRECTORY_RECORD_BYTES = 46;
const ENTRY_HEADER_BYTES = 30;
/** Stands in place of a number that is kept in 64 bits elsewhere. Some writers do so for every file. */
const WIDE = 0xffffffff;
const WIDE_COUNT = 0xffff;
const WIDE_FIELD = 1;
const WIDE_END_LOCATOR_BYTES = 20;
const STORED = 0;
const DEFLATED = 8;

interface ArchiveEntry {
  method: number;
  packedBytes: number;
  /** As the archive says, which may be wrong. */
  unpackedBytes: number;
  headerStart: number;
}

export interface Archive {
  view: DataView;
  entries: ReadonlyMap<string, ArchiveEntry>;
}

/** Reads the directory of a ZIP archive. Throws when there is none, or when the entries would fill the memory. */
export function openArchive(bytes: Uint8Array): Archive {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const entries = new Map<string, ArchiveEntry>();
  let unpackedTotal = 0;
  let { at, count } = findDirectory(view);
  for (; count > 0; count -= 1) {
    if (view.getUint32(at, true) !== DIRECTORY_RECORD) throw new Error("invalid zip data");
    const nameStart = at + DIRECTORY_RECORD_BYTES;
    const extraStart = nameStart + view.getUint16(at + 28, true);
    const extraEnd = extraStart + view.getUint16(at + 30, true);
    const [unpackedBytes = 0, packedBytes = 0, headerStart = 0] = widened(
      view,
      [24, 20, 42].map((offset) => view.getUint32(at + offset, true)),
      extraStart,
      extraEnd,
    );
    const name = new TextDecoder().decode(bytes.subarray(nameStart, extraStart));
    entries.set(name, { method: view.getUint16(at + 10, true), packedBytes, unpackedBytes, headerStart });
    unpackedTotal += unpackedBytes;
    at = extraEnd + view.getUint16(at + 32, true);
  }
  if (unpackedTotal > MAX_UNPACKED_BYTES) throw new UnpackedTooLargeError(`epub: unpacks to ${unpackedTotal} bytes`);
  return { view, entries };
}

function findDirectory(view: DataView): { at: number; count: number } {
  const end = findEndRecord(view);
  const at = view.getUint32(end + 16, true);
  const count = view.getUint16(end + 10, true);
  if (at !== WIDE && count !== WIDE_COUNT) return { at, count };
  const wideEnd = readWide(view, end - WIDE_END_LOCATOR_BYTES + 8);
  return { at: readWide(view, wideEnd + 48), count: readWide(view, wideEnd + 32) };
}

/** The numbers with the wide ones filled in: the extra field holds just those, in the same order. */
function widened(view: DataView, numbers: number[], extraStart: number, extraEnd: number): number[] {
  if (!numbers.includes(WIDE)) return numbers;
  let field = extraStart;
  while (field < extraEnd && view.getUint16(field, true) !== WIDE_FIELD) field += 4 + view.getUint16(field + 2, true);
  if (field >= extraEnd) return numbers;
  let next = field + 4;
  return numbers.map((number) => {
    if (number !== WIDE) return number;
    next += 8;
    return readWide(view, next - 8);
  });
}

function readWide(view: DataView, at: number): number {
  return Number(view.getBigUint64(at, true));
}

/** It stands at the end of the file, before a comment of any length. */
function findEndRecord(view: DataView): number {
  const last = view.byteLength - END_RECORD_BYTES;
  for (let at = last; at >= Math.max(0, last - MAX_COMMENT_BYTES); at -= 1) {
    if (view.getUint32(at, true) === END_RECORD) return at;
  }
  throw new Error("invalid zip data");
}

/** Undefined for an entry that is missing or damaged. */
export function unpackEntry({ view, entries }: Archive, path: string): Uint8Array | undefined {
  const entry = entries.get(path);
  if (!entry) return undefined;
  try {
    const unpacked = unpack(view, entry);
    return unpacked.length > entry.unpackedBytes ? undefined : unpacked;
  } catch {
    return undefined;
  }
}

function unpack(view: DataView, { method, packedBytes, unpackedBytes, headerStart }: ArchiveEntry): Uint8Array {
  const nameBytes = view.getUint16(headerStart + 26, true);
  const extraBytes = view.getUint16(headerStart + 28, true);
  const start = headerStart + ENTRY_HEADER_BYTES + nameBytes + extraBytes;
  const packed = new Uint8Array(view.buffer, view.byteOffset + start, packedBytes);
  if (method === STORED) return packed.slice();
  if (method !== DEFLATED) throw new Error(`unknown compression ${method}`);
  // What doesn't fit is cut off without a word: one byte of room tells that there is more than the archive says.
  return inflateSync(packed, { out: new Uint8Array(unpackedBytes + 1) });
}
