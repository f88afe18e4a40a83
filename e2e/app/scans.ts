import { type Picture, scannedPdf } from "#core/text/import/testing/bookFiles.ts";
import type { Program } from "../driver.ts";

/** How many lines fit on a page. What is beyond them is left out. */
export const LINES_ON_PAGE = 30;

export interface PrintedPage {
  /** The page's paragraphs, each with an indented first line. */
  paragraphs: string[];
  head?: string;
  /** The last paragraph goes on overleaf. */
  goesOn?: boolean;
  /** The first paragraph began on the page before. */
  isContinued?: boolean;
  /** The first letter is large, and stands beside two lines. */
  hasInitial?: boolean;
  /** The page lay in the scanner with its head to the right. */
  isSideways?: boolean;
  /** How many times larger the page is than its picture. Such a page has to be drawn. */
  sheet?: number;
}

/** A scan of pages that are set in one of the program's own fonts. */
export async function scan({ page }: Program, font: string, pages: readonly PrintedPage[]): Promise<Uint8Array> {
  const pictures: Picture[] = [];
  for (const [at, printed] of pages.entries()) {
    const { jpeg, ...size } = await page.evaluate(draw, { ...printed, font, number: at + 1, lines: LINES_ON_PAGE });
    pictures.push({ ...size, sheet: printed.sheet, jpeg: Buffer.from(jpeg, "base64") });
  }
  return scannedPdf(pictures);
}

interface Setting {
  font: string;
  number: number;
  lines: number;
}

/** Runs in the page, so it has all it needs in itself. */
async function draw(page: PrintedPage & Setting) {
  const { paragraphs, head, goesOn, isContinued, hasInitial, isSideways, font, number, lines } = page;
  const [width, height, left, right, size, leading] = [1240, 1754, 140, 1100, 34, 50];
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d")!;
  await document.fonts.load(`${size}px ${font}`, paragraphs.join("") + (head ?? ""));
  context.fillStyle = "#f4efe2";
  context.fillRect(0, 0, width, height);
  context.fillStyle = "#222";
  context.font = `${size}px ${font}`;
  context.textBaseline = "top";
  if (head) context.fillText(head, (width - context.measureText(head).width) / 2, 90);
  context.fillText(`${number}`, width / 2, height - 70);

  let y = 160;
  let besideInitial = 0;
  for (const [at, whole] of paragraphs.entries()) {
    let paragraph = whole;
    if (hasInitial && at === 0) {
      paragraph = whole.slice(1);
      // The initial reaches from the top of the first line's capitals to the foot of the second line's.
      const { actualBoundingBoxAscent, actualBoundingBoxDescent: foot } = context.measureText("H");
      const capital = actualBoundingBoxAscent + foot;
      context.font = `${(size * (capital + leading)) / capital}px ${font}`;
      context.textBaseline = "alphabetic";
      context.fillText(whole.charAt(0), left, y + leading + foot);
      besideInitial = context.measureText(whole.charAt(0)).width + 8;
      context.font = `${size}px ${font}`;
      context.textBaseline = "top";
    }
    // Chinese and Japanese lines may end anywhere.
    const words = paragraph.match(/[\u2e80-\uffef]|[^\s\u2e80-\uffef]+\s*/g) ?? [];
    let line = "";
    const startOf = (top: number) => left + (top < 160 + 2 * leading ? besideInitial : 0);
    let x = at === 0 && (isContinued || hasInitial) ? startOf(y) : left + 2 * size;
    const put = (isLast: boolean) => {
      if (y >= 160 + lines * leading) return;
      const parts = line.trimEnd().split(" ");
      const taken = parts.reduce((sum, part) => sum + context.measureText(part).width, 0);
      const isSetWide = parts.length > 1 && (!isLast || (goesOn && at === paragraphs.length - 1));
      const gap = isSetWide ? (right - x - taken) / (parts.length - 1) : context.measureText(" ").width;
      for (const part of parts) {
        context.fillText(part, x, y);
        x += context.measureText(part).width + gap;
      }
      y += leading;
      x = startOf(y);
      line = "";
    };
    for (const word of words) {
      if (x + context.measureText((line + word).trimEnd()).width > right) put(false);
      line += word;
    }
    put(true);
  }
  const sheet = isSideways ? new OffscreenCanvas(height, width) : canvas;
  if (isSideways) {
    const turned = sheet.getContext("2d")!;
    turned.setTransform(0, 1, -1, 0, height, 0);
    turned.drawImage(canvas, 0, 0);
  }
  const picture = await sheet.convertToBlob({ type: "image/jpeg", quality: 0.8 });
  const bytes = new Uint8Array(await picture.arrayBuffer());
  return {
    width: sheet.width,
    height: sheet.height,
    jpeg: btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join("")),
  };
}
