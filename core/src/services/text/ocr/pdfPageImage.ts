import type { PDFDocumentProxy, PDFPageProxy } from "pdfjs-dist";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { LONGEST_SIDE } from "./ocrEngine.ts";

/** A picture as the PDF reader hands it out: as the browser decoded it, or the bytes of its pixels. */
interface PdfPicture {
  width: number;
  height: number;
  bitmap?: ImageBitmap | VideoFrame;
  data?: Uint8Array | Uint8ClampedArray;
}

/** Maps the unit square, which every picture fills, onto the page. */
type Matrix = readonly [number, number, number, number, number, number];
const UNMOVED: Matrix = [1, 0, 0, 1, 0, 0];

/** The pictures of a page, and where they are. */
interface ShownPictures {
  pictures: (PdfPicture & { name: string; matrix: Matrix })[];
  /** Whether shapes or stencils lie over it, which may be the text: many programs part a scan's letters from the paper. */
  isDrawnOver: boolean;
}

const OCR_RENDER_DPI = 300;
const PDF_DPI = 72;
/** So much of the page a scan covers at least, which may have a small margin or stand out a little. */
const COVERED = 0.9;

/** The picture of a page: the scan itself where the page is nothing else, so that no pixel is lost. */
export async function pdfPageImage(document: PDFDocumentProxy, number: number): Promise<ImageBitmap> {
  const page = await document.getPage(number);
  try {
    const embedded = await embeddedPageImage(page);
    if (embedded) return embedded;
    clientLogger.info("pdf ocr source", { page: number, source: "render", dpi: OCR_RENDER_DPI });
    const { width, height } = page.getViewport({ scale: 1 });
    const scale = Math.min(OCR_RENDER_DPI / PDF_DPI, LONGEST_SIDE / Math.max(width, height));
    const viewport = page.getViewport({ scale });
    const canvas = new OffscreenCanvas(Math.round(viewport.width), Math.round(viewport.height));
    await page.render({ canvas: canvas as unknown as HTMLCanvasElement, viewport }).promise;
    return canvas.transferToImageBitmap();
  } finally {
    page.cleanup();
  }
}

async function embeddedPageImage(page: PDFPageProxy): Promise<ImageBitmap | undefined> {
  const shown = page.rotate % 360 === 0 ? await pageImages(page) : undefined;
  const pictures = shown?.pictures ?? [];
  const [picture] = pictures;
  if (!picture || pictures.length > 1 || shown?.isDrawnOver || !covers(picture.matrix, page.view)) {
    clientLogger.info("pdf ocr no single embedded image", {
      page: page.pageNumber,
      rotate: page.rotate,
      images: pictures.length,
    });
    return undefined;
  }
  const { name, width, height, bitmap, data } = picture;
  const pixels = data && expandToRgba(data, width, height);
  if (!pixels && !bitmap) return undefined;
  clientLogger.info("pdf ocr embedded image", { page: page.pageNumber, kind: bitmap ? "bitmap" : "data" });
  clientLogger.info("pdf ocr source", { page: page.pageNumber, source: "embedded", w: width, h: height });
  if (pixels) return createImageBitmap(new ImageData(pixels, width, height));
  if (!bitmap) return undefined;
  // Only a picture that other pages show too has to stay with the PDF reader.
  const isOwn = page.objs.delete(name);
  if (!("copyTo" in bitmap)) return isOwn ? bitmap : createImageBitmap(bitmap);
  const copy = await copyOf(bitmap);
  if (isOwn) bitmap.close();
  return copy;
}

/**
 * The browser keeps a copy of each frame whose brightness and colours it has to put together, up to half a gigabyte of them.
 * To read it, the brightness is enough, which comes first.
 */
async function copyOf(frame: VideoFrame): Promise<ImageBitmap> {
  const { format, displayWidth: width, displayHeight: height } = frame;
  if (!format?.startsWith("I4")) return createImageBitmap(frame);
  const planes = new Uint8Array(frame.allocationSize());
  await frame.copyTo(planes);
  return createImageBitmap(
    new ImageData(expandToRgba(planes.subarray(0, width * height), width, height)!, width, height),
  );
}

async function pageImages(page: PDFPageProxy): Promise<ShownPictures> {
  const { OPS } = await import("pdfjs-dist");
  const stencils: number[] = [
    OPS.paintImageMaskXObject,
    OPS.paintImageMaskXObjectGroup,
    OPS.paintImageMaskXObjectRepeat,
    OPS.paintInlineImageXObject,
    OPS.paintInlineImageXObjectGroup,
    OPS.paintImageXObjectRepeat,
    OPS.rawFillPath,
  ];
  const { fnArray, argsArray } = await page.getOperatorList();
  const pictures: ShownPictures["pictures"] = [];
  let isDrawnOver = false;
  const saved: Matrix[] = [];
  let matrix = UNMOVED;
  for (const [at, operator] of fnArray.entries()) {
    const args = argsArray[at] as unknown[];
    if (operator === OPS.save || operator === OPS.paintFormXObjectBegin) saved.push(matrix);
    if (operator === OPS.restore || operator === OPS.paintFormXObjectEnd) matrix = saved.pop() ?? matrix;
    else if (operator === OPS.transform) matrix = multiply(matrix, args as unknown as Matrix);
    else if (operator === OPS.paintFormXObjectBegin) matrix = multiply(matrix, (args[0] as Matrix | null) ?? UNMOVED);
    else if (operator === OPS.paintImageXObject) {
      const name = args[0] as string;
      const picture = await pictureNamed(page, name);
      if (picture?.bitmap || picture?.data) pictures.push({ ...picture, name, matrix });
    } else if (stencils.includes(operator) || (operator === OPS.constructPath && args[0] !== OPS.endPath)) {
      isDrawnOver ||= pictures.length > 0;
    }
  }
  return { pictures, isDrawnOver };
}

/** Waits until the reader has decoded it. */
function pictureNamed(page: PDFPageProxy, name: string): Promise<PdfPicture | null> {
  const objects = name.startsWith("g_") ? page.commonObjs : page.objs;
  return new Promise((resolve) => objects.get(name, resolve));
}

function multiply([a, b, c, d, e, f]: Matrix, [a2, b2, c2, d2, e2, f2]: Matrix): Matrix {
  return [a * a2 + c * b2, b * a2 + d * b2, a * c2 + c * d2, b * c2 + d * d2, a * e2 + c * f2 + e, b * e2 + d * f2 + f];
}

/** Whether a picture fills the page and stands upright on it. */
function covers([a, b, c, d, e, f]: Matrix, view: readonly number[]): boolean {
  const [left = 0, bottom = 0, right = 0, top = 0] = view;
  if (b !== 0 || c !== 0 || a <= 0 || d <= 0) return false;
  const width = Math.min(right, e + a) - Math.max(left, e);
  const height = Math.min(top, f + d) - Math.max(bottom, f);
  return width >= COVERED * (right - left) && height >= COVERED * (top - bottom);
}

/** The pixels with four bytes each; nothing for a format that isn't known, such as one of several pixels a byte. */
export function expandToRgba(
  data: Uint8Array | Uint8ClampedArray,
  width: number,
  height: number,
): Uint8ClampedArray<ArrayBuffer> | undefined {
  const channels = data.length / (width * height);
  if (![1, 3, 4].includes(channels)) return undefined;
  const rgba = new Uint8ClampedArray(width * height * 4).fill(255);
  for (let from = 0, to = 0; from < data.length; from += channels, to += 4) {
    for (let channel = 0; channel < Math.max(3, channels); channel += 1) {
      rgba[to + channel] = data[from + (channels === 1 ? 0 : channel)] ?? 255;
    }
  }
  return rgba;
}
