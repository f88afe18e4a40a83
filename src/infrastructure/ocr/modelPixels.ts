import { contextOf } from "./contextOf.ts";

/** A picture as a model takes it: all of its red, then all of its green, then all of its blue. */
export interface Pixels {
  pixels: Float32Array;
  width: number;
  height: number;
}

export interface LinePixels extends Pixels {
  /** How dark the ink is beside the paper, from 0 to 1. */
  ink: number;
}

/** Means and deviations of red, green and blue, as a model was taught them. */
type Colours = readonly (readonly [mean: number, deviation: number])[];
const OF_PAGES: Colours = [
  [0.485, 0.229],
  [0.456, 0.224],
  [0.406, 0.225],
];
const OF_LINES: Colours = OF_PAGES.map(() => [0.5, 0.5]);

/** The sides of a page's picture are multiples of this number. */
const PAGE_STEP = 32;
const LINE_HEIGHT = 48;
const LEAST_LINE_WIDTH = 8;
/** The shares of a line's pixels that are darker than its ink, and than its paper. */
const INK = 0.02;
const PAPER = 0.5;
/**
 * The least share of a line's pixels that is printed on this side of the leaf. The rest may show through from the other
 * side, which isn't nearly as dark.
 */
const DARKEST = 0.003;
const SHOWS_THROUGH = 1.5;
/** The least difference between ink and paper. With less, there is nothing but paper. */
const LEAST_CONTRAST = 40;

export function pagePixels(page: OffscreenCanvas, scale: number): Pixels {
  const [width, height] = [page.width * scale, page.height * scale];
  const whole = (side: number) => Math.ceil(side / PAGE_STEP) * PAGE_STEP;
  const canvas = new OffscreenCanvas(whole(width), whole(height));
  const context = contextOf(canvas);
  context.drawImage(page, 0, 0, width, height);
  return pixelsOf(context.getImageData(0, 0, canvas.width, canvas.height), OF_PAGES);
}

export function linePixels(line: ImageBitmap, isUpsideDown = false): LinePixels {
  const width = Math.max(LEAST_LINE_WIDTH, Math.round((LINE_HEIGHT * line.width) / line.height));
  const context = contextOf(new OffscreenCanvas(width, LINE_HEIGHT));
  if (isUpsideDown) context.setTransform(-1, 0, 0, -1, width, LINE_HEIGHT);
  context.drawImage(line, 0, 0, width, LINE_HEIGHT);
  line.close();
  const image = context.getImageData(0, 0, width, LINE_HEIGHT);
  // Only green is looked at, which is about as bright as all colours together.
  const greens = image.data.filter((_, at) => at % 4 === 1).sort();
  const [darkest = 0, usual = 0, paper = 0] = [DARKEST, INK, PAPER].map((it) => greens[Math.floor(it * greens.length)]);
  const ink = paper - darkest > SHOWS_THROUGH * (paper - usual) ? darkest : usual;
  // Grey scans are read as black on white.
  const pixels = pixelsOf(image, OF_LINES, paper - ink < LEAST_CONTRAST ? undefined : [ink, paper]);
  return { ...pixels, ink: 1 - darkest / Math.max(1, paper) };
}

function pixelsOf({ data, width, height }: ImageData, colours: Colours, [black, white] = [0, 255]): Pixels {
  const pixels = new Float32Array(3 * width * height);
  let at = 0;
  for (const [colour, [mean, deviation]] of colours.entries()) {
    for (let from = colour; from < data.length; from += 4, at += 1) {
      const brightness = Math.min(1, Math.max(0, (data[from]! - black) / (white - black)));
      pixels[at] = (brightness - mean) / deviation;
    }
  }
  return { pixels, width, height };
}
