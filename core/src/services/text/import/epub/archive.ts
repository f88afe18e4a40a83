import { inflateSync } from "fflate";
import { UnpackedTooLargeError } from "../importErrors.ts";

/** The file that leads to everything else in an EPUB. */
export const CONTAINER_PATH = "META-INF/container.xml";
/** An archive that says it unpacks to more isn't opened. No book of the largest accepted size does. */
const MAX_UNPACKED_BYTES = 256 * 1024 * 1024;

const END_RECORD = 0x06054b50;
const END_RECORD_BYTES = 22;
const MAX_COMMENT_BYTES = 0xffff;
const DIRECTORY_RECORD = 0x02014b50;
const DIRECTORY_RECORD_BYTES = 46;
const ENTRY_HEADER = 0x04034b50;
const ENTRY_HEADER_BYTES = 30;
const SIZES_FOLLOW = 8;
const SIGNATURE_START = 0x50;
/** This stands in place of a number that is kept in 64 bits elsewhere, by some writers for every file. */
const WIDE = 0xffffffff;
const WIDE_COUNT = 0xffff;
const WIDE_FIELD = 1;
const WIDE_END_LOCATOR_BYTES = 20;
const STORED = 0;
const DEFLATED = 8;

interface ArchiveEntry {
  method: number;
  checksum: number;
  packedBytes: number;
  /** How large the file is once it is unpacked. The archive says so, and may be wrong. */
  unpackedBytes: number;
  headerStart: number;
}

export interface Archive {
  view: DataView;
  entries: ReadonlyMap<string, ArchiveEntry>;
  /** The same entries, by their paths as `comparablePath` makes them. */
  comparable: ReadonlyMap<string, ArchiveEntry>;
}

/** Reads what a ZIP archive holds. Throws when that is nothing, or when the entries would fill the memory. */
export function openArchive(bytes: Uint8Array): Archive {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const entries = new Map(withoutOuterFolder(readEntries(view)));
  const unpackedTotal = [...entries.values()].reduce((total, { unpackedBytes }) => total + unpackedBytes, 0);
  if (unpackedTotal > MAX_UNPACKED_BYTES) throw new UnpackedTooLargeError(`epub: unpacks to ${unpackedTotal} bytes`);
  const comparable = new Map(Array.from(entries, ([path, entry]) => [comparablePath(path), entry]));
  return { view, entries, comparable };
}

type NamedEntry = [path: string, entry: ArchiveEntry];

/** Whoever unpacks a book and packs it again may have packed the folder around it as well. */
function withoutOuterFolder(entries: NamedEntry[]): NamedEntry[] {
  const containers = entries.map(([path]) => path).filter((path) => path.endsWith(CONTAINER_PATH));
  const [outermost = CONTAINER_PATH] = containers.sort((a, b) => a.length - b.length);
  const folder = outermost.slice(0, -CONTAINER_PATH.length);
  return entries.flatMap(([path, entry]) => (path.startsWith(folder) ? [[path.slice(folder.length), entry]] : []));
}

function readEntries(view: DataView): NamedEntry[] {
  try {
    return [...readDirectory(view)];
  } catch (error) {
    // A download that broke off has no directory, but whole files all the same.
    const found = [...findFiles(view)];
    if (found.length === 0) throw error;
    return found;
  }
}

function* readDirectory(view: DataView): Generator<NamedEntry> {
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
    const [method, checksum] = [view.getUint16(at + 10, true), view.getUint32(at + 16, true)];
    yield [readName(view, nameStart, extraStart), { method, checksum, packedBytes, unpackedBytes, headerStart }];
    at = extraEnd + view.getUint16(at + 32, true);
  }
}

/** Goes from one file to the next. Their sizes stand before or after them. */
function* findFiles(view: DataView): Generator<NamedEntry> {
  let headerStart = findSignature(view, 0, ENTRY_HEADER);
  while (headerStart + ENTRY_HEADER_BYTES < view.byteLength) {
    const nameStart = headerStart + ENTRY_HEADER_BYTES;
    const nameEnd = nameStart + view.getUint16(headerStart + 26, true);
    const start = nameEnd + view.getUint16(headerStart + 28, true);
    let sizes = headerStart + 18;
    let next = start + view.getUint32(sizes, true);
    if (next === start && view.getUint16(headerStart + 6, true) & SIZES_FOLLOW) {
      next = findSignature(view, start, ENTRY_HEADER, DIRECTORY_RECORD);
      sizes = next - 8;
    }
    if (next > view.byteLength - 4) return;
    const [checksum = 0, packedBytes = 0, unpackedBytes = 0] = [-4, 0, 4].map((offset) =>
      view.getUint32(sizes + offset, true),
    );
    const method = view.getUint16(headerStart + 8, true);
    yield [readName(view, nameStart, nameEnd), { method, checksum, packedBytes, unpackedBytes, headerStart }];
    headerStart = findSignature(view, next, ENTRY_HEADER);
  }
}

/** The end of the file when there is none. */
function findSignature(view: DataView, from: number, ...signatures: number[]): number {
  const bytes = new Uint8Array(view.buffer, view.byteOffset, view.byteLength);
  for (let at = bytes.indexOf(SIGNATURE_START, from); at >= 0; at = bytes.indexOf(SIGNATURE_START, at + 1)) {
    if (at + 4 <= bytes.length && signatures.includes(view.getUint32(at, true))) return at;
  }
  return bytes.length;
}

/** Some archives have the other slash in their paths. */
function readName(view: DataView, start: number, end: number): string {
  return new TextDecoder()
    .decode(new Uint8Array(view.buffer, view.byteOffset + start, end - start))
    .replaceAll("\\", "/");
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

/** The record stands at the end of the file, before a comment of any length. */
function findEndRecord(view: DataView): number {
  const last = view.byteLength - END_RECORD_BYTES;
  for (let at = last; at >= Math.max(0, last - MAX_COMMENT_BYTES); at -= 1) {
    if (view.getUint32(at, true) === END_RECORD) return at;
  }
  throw new Error("invalid zip data");
}

/** The bytes of an entry; undefined if it is missing or can't be unpacked. */
export function unpackEntry(archive: Archive, path: string): Uint8Array | undefined {
  const entry = findEntry(archive, path);
  if (!entry) return undefined;
  try {
    const unpacked = unpack(archive.view, entry);
    return unpacked.length > entry.unpackedBytes ? undefined : unpacked;
  } catch {
    return undefined;
  }
}

/** Whether an entry was unpacked to what had been packed. */
export function isIntact(archive: Archive, path: string, unpacked: Uint8Array): boolean {
  return findEntry(archive, path)?.checksum === checksumOf(unpacked);
}

/** The items without those that name an entry again, which may have many paths. */
export function onceEach<Item extends { fullPath: string }>(archive: Archive, items: readonly Item[]): Item[] {
  const seen = new Set<ArchiveEntry | string>();
  return items.filter(({ fullPath }) => {
    const entry = findEntry(archive, fullPath) ?? fullPath;
    return !seen.has(entry) && seen.add(entry);
  });
}

function findEntry({ entries, comparable }: Archive, path: string): ArchiveEntry | undefined {
  return entries.get(path) ?? comparable.get(comparablePath(path));
}

/** The same text for all paths of an entry: not every system tells capitals apart, or spells accents the same way. */
function comparablePath(path: string): string {
  return path.normalize().toLowerCase();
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

const CHECKSUMS = Int32Array.from({ length: 256 }, (_, byte) => {
  let checksum = byte;
  for (let bit = 0; bit < 8; bit += 1) checksum = (checksum >>> 1) ^ (checksum & 1 ? 0xedb88320 : 0);
  return checksum;
});
const withZeroByte = (checksum: number) => (checksum >>> 8) ^ (CHECKSUMS[checksum & 0xff] as number);
/** The checksums of a byte that one, two or three others follow. */
const FOLLOWED_BY_ONE = CHECKSUMS.map(withZeroByte);
const FOLLOWED_BY_TWO = FOLLOWED_BY_ONE.map(withZeroByte);
const FOLLOWED_BY_THREE = FOLLOWED_BY_TWO.map(withZeroByte);

/** CRC-32, four bytes at a time: one by one, those of a long book take as long as unpacking them. */
function checksumOf(bytes: Uint8Array): number {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  let checksum = ~0;
  let at = 0;
  for (; at + 4 <= bytes.length; at += 4) {
    const four = checksum ^ view.getInt32(at, true);
    checksum =
      (FOLLOWED_BY_THREE[four & 0xff] as number) ^
      (FOLLOWED_BY_TWO[(four >>> 8) & 0xff] as number) ^
      (FOLLOWED_BY_ONE[(four >>> 16) & 0xff] as number) ^
      (CHECKSUMS[four >>> 24] as number);
  }
  for (; at < bytes.length; at += 1) checksum = withZeroByte(checksum ^ (bytes[at] as number));
  return ~checksum >>> 0;
}
