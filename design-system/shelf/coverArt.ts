/** What `GeneratedCoverArt` draws. It follows from the title alone (and the cover colour), so nothing is stored. */
export interface CoverArt {
  script: CoverScript;
  /** The coloured spots: two CSS gradients, joined to one background image. */
  blobs: string;
  /** How far the spots are turned, in degrees. */
  rotate: number;
  saturate: number;
  /** How much the spots are blurred, in px. */
  blur: number;
  /** Opacity of the grain. */
  grain: number;
  /** Font size of the initial in px. */
  ghostSize: number;
  /** Whether the initial is drawn in the script face. */
  ghostLatin: boolean;
  initial: string;
}

export type CoverScript = "latin" | "cyrillic" | "cjk";

export interface CoverArtOptions {
  /** "#rrggbb"; anything else counts as none. */
  color?: string | null;
  ghostSize?: number;
  /** Blur of the colours in px. */
  diffusion?: number;
  grain?: number;
}

export const COVER_ART_PALETTES = [
  ["#9a5b5b", "#c8a878"],
  ["#4a6b52", "#c4b58a"],
  ["#2a4f6b", "#b8917a"],
  ["#7a5a7d", "#c9b47f"],
  ["#a8763c", "#7d8a6e"],
  ["#5e6b7d", "#c3a173"],
  ["#8a4f42", "#a5a186"],
  ["#3f6560", "#c0a07c"],
  ["#6b4a52", "#b9a37e"],
  ["#7d6a3f", "#9b9c8d"],
] as const;

export const BOOK_CARD_COLORS: readonly (readonly [from: string, to: string])[] = [
  ["#5b7fa6", "#344e6e"],
  ["#b06888", "#7a3d58"],
  ["#7a9a65", "#4a6638"],
  ["#a88a50", "#7a6230"],
  ["#8a6878", "#5a3848"],
  ["#6a8daa", "#3d6080"],
  ["#c08050", "#8a5a30"],
  ["#7b68ee", "#4a3aaa"],
];

/** The same title and options always give the same art: the order of the draws is part of the picture. */
export function makeCoverArt(title: string, options: CoverArtOptions = {}): CoverArt {
  const draw = seededRandom(titleHash(title));
  const color = isHexColor(options.color) ? options.color : coverPaletteColor(title);

  const angle = draw() * 2 * Math.PI;
  const first = pointAround(angle, 20 + draw() * 16);
  const side = draw() < 0.5 ? -1 : 1;
  const turn = 0.38 + draw() * 0.42;
  const second = pointAround(angle + side * turn, 20 + draw() * 16);
  const blobs = [blob(color, first, draw), blob(companionColor(color), second, draw)].join(", ");

  const initial = [...title.trim()][0] ?? "?";
  return {
    script: scriptClass(title),
    blobs,
    rotate: Math.round(draw() * 360),
    saturate: Math.round((0.94 + draw() * 0.12) * 100) / 100,
    blur: options.diffusion ?? 18,
    grain: options.grain ?? 0.34,
    ghostSize: options.ghostSize ?? 62,
    ghostLatin: scriptClass(initial) === "latin",
    initial,
  };
}

type Point = { x: number; y: number };

function pointAround(angle: number, radius: number): Point {
  return { x: 50 + Math.cos(angle) * radius, y: 50 + Math.sin(angle) * radius };
}

function blob(color: string, { x, y }: Point, draw: () => number): string {
  const width = Math.round(46 + draw() * 18);
  const height = Math.round(44 + draw() * 20);
  const fade = Math.round(64 + draw() * 8);
  const center = `${Math.round(x)}% ${Math.round(y)}%`;
  return `radial-gradient(${width}% ${height}% at ${center}, ${color}9c 0%, ${color}4a 34%, ${color}00 ${fade}%)`;
}

export function scriptClass(text: string): CoverScript {
  if (/[\u4e00-\u9fff\u3040-\u30ff\uac00-\ud7af]/.test(text)) return "cjk";
  return /[\u0400-\u04ff]/.test(text) ? "cyrillic" : "latin";
}

export function titleHash(text: string): number {
  let hash = 0;
  for (let index = 0; index < text.length; index++) hash = (hash * 31 + text.charCodeAt(index)) % 100000;
  return hash;
}

/**
 * Gives fractions from 0 up to 1. The product is rounded to a double before the remainder is taken, and must stay so.
 */
export function seededRandom(seed: number): () => number {
  let state = seed || 1;
  return () => {
    state = (state * 1103515245 + 12345) % 2147483648;
    return state / 2147483648;
  };
}

export function coverPaletteColor(title: string): string {
  return COVER_ART_PALETTES[titleHash(title) % COVER_ART_PALETTES.length]![0];
}

/** The two ends of a title's gradient. */
export function bookCardColors(key: string): (typeof BOOK_CARD_COLORS)[number] {
  let hash = 0;
  for (let index = 0; index < key.length; index++) hash = (Math.imul(hash, 31) + key.charCodeAt(index)) | 0;
  return BOOK_CARD_COLORS[Math.abs(hash) % BOOK_CARD_COLORS.length]!;
}

export function isHexColor(color: string | null | undefined): color is string {
  return typeof color === "string" && /^#[\da-f]{6}$/i.test(color);
}

export function hexToRgb(hex: string): [red: number, green: number, blue: number] {
  const channel = (at: number) => Number.parseInt(hex.slice(at, at + 2), 16);
  return [channel(1), channel(3), channel(5)];
}

export function rgbToHex(...channels: [red: number, green: number, blue: number]): string {
  return `#${channels.map((value) => Math.round(value).toString(16).padStart(2, "0")).join("")}`;
}

/** The colour, darker by a factor below 1 and lighter by one above. */
export function shadeOf(hex: string, factor: number): string {
  const [red, green, blue] = hexToRgb(hex).map((value) => Math.min(255, value * factor)) as [number, number, number];
  return rgbToHex(red, green, blue);
}

/** The second colour of a cover: a step round the colour wheel, calmer and lighter. */
export function companionColor(hex: string): string {
  const [r, g, b] = hexToRgb(hex).map((value) => value / 255) as [number, number, number];
  const max = Math.max(r, g, b);
  const spread = max - Math.min(r, g, b);
  const lightness = max - spread / 2;
  const saturation = spread === 0 ? 0 : spread / (1 - Math.abs(2 * lightness - 1));
  const sector =
    spread === 0 ? 0 : max === r ? (g - b) / spread : max === g ? (b - r) / spread + 2 : (r - g) / spread + 4;
  return hslToHex((sector * 60 + 360 + 22) % 360, Math.max(0.1, saturation * 0.76), Math.min(0.8, lightness + 0.15));
}

function hslToHex(hue: number, saturation: number, lightness: number): string {
  const chroma = (1 - Math.abs(2 * lightness - 1)) * saturation;
  const channel = (shift: number) => {
    const distance = Math.abs(((hue / 60 + shift) % 6) - 3) - 1;
    return (lightness + chroma * (Math.min(1, Math.max(0, distance)) - 0.5)) * 255;
  };
  return rgbToHex(channel(0), channel(4), channel(2));
}
