const MAX_POINTS = 50_000_000;
/** One that sharpens in steps has some ten of them. */
const MAX_JPEG_SCANS = 100;

/**
 * Whether a browser draws a picture from elsewhere at once and in little memory. Some of a few kilobytes take gigabytes, or
 * minutes in which the window answers nobody. How long an SVG takes can't be told beforehand.
 */
export function isDrawable(picture: Uint8Array): boolean {
  const [width, height] = sizeOf(picture) ?? [];
  return width !== undefined && height !== undefined && width * height <= MAX_POINTS;
}

type Size = [width: number, height: number];

function sizeOf(picture: Uint8Array): Size | undefined {
  const head = String.fromCharCode(...picture.subarray(0, 16));
  // What is missing at the end of a picture that was cut off is 0.
  const bytes = (at: number, length: number) => Array.from({ length }, (_, index) => picture[at + index] ?? 0);
  const big = (at: number, length: number) => bytes(at, length).reduce((sum, byte) => sum * 256 + byte, 0);
  const little = (at: number, length: number) => bytes(at, length).reduceRight((sum, byte) => sum * 256 + byte, 0);

  if (/^\x89PNG\r\n.\n.{4}IHDR/s.test(head)) return [big(16, 4), big(20, 4)];
  if (/^RIFF.{4}WEBPVP8X/s.test(head)) return [little(24, 3) + 1, little(27, 3) + 1];
  if (/^RIFF.{4}WEBPVP8 /s.test(head)) return [little(26, 2) % 2 ** 14, little(28, 2) % 2 ** 14];
  if (/^RIFF.{4}WEBPVP8L/s.test(head)) {
    const sides = little(21, 4);
    return [(sides % 2 ** 14) + 1, (Math.floor(sides / 2 ** 14) % 2 ** 14) + 1];
  }
  if (/^GIF8[79]a/.test(head)) {
    const frame = firstGifFrame(picture);
    if (frame === undefined) return undefined;
    // Browsers make room for a first frame that is larger than the whole is said to be.
    return [
      Math.max(little(6, 2), little(frame, 2) + little(frame + 4, 2)),
      Math.max(little(8, 2), little(frame + 2, 2) + little(frame + 6, 2)),
    ];
  }
  if (head.startsWith("\xff\xd8")) {
    const frame = jpegFrame(picture);
    return frame === undefined || jpegScans(picture) > MAX_JPEG_SCANS
      ? undefined
      : [big(frame + 5, 2), big(frame + 3, 2)];
  }
  return undefined;
}

/** Where its place and size stand. */
function firstGifFrame(gif: Uint8Array): number | undefined {
  const tableOf = (flags = 0) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0);
  let at = 13 + tableOf(gif[10]);
  // An extension: its kind, then blocks that each begin with their length, until one is empty.
  while (gif[at] === 0x21) {
    at += 2;
    for (let length = gif[at]; length; length = gif[at]) at += length + 1;
    at += 1;
  }
  return gif[at] === 0x2c ? at + 1 : undefined;
}

/** Where the segment begins that tells the size. */
function jpegFrame(jpeg: Uint8Array): number | undefined {
  for (let at = 2; at < jpeg.length; ) {
    const kind = jpeg[at + 1] ?? 0;
    // Bytes between segments are passed over, here as by browsers.
    if (jpeg[at] !== 0xff || kind === 0 || kind === 0xff) {
      at += 1;
      continue;
    }
    const isFrame = kind >= 0xc0 && kind <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(kind);
    if (isFrame) return at + 2;
    const isBare = kind === 0x01 || (kind >= 0xd0 && kind <= 0xd8);
    at += isBare ? 2 : 2 + (jpeg[at + 2] ?? 0) * 256 + (jpeg[at + 3] ?? 0);
  }
  return undefined;
}

function jpegScans(jpeg: Uint8Array): number {
  let scans = 0;
  for (let at = jpeg.indexOf(0xff); at >= 0; at = jpeg.indexOf(0xff, at + 1)) if (jpeg[at + 1] === 0xda) scans += 1;
  return scans;
}
