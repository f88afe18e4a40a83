/** What a reader can choose for the page: background colours per theme, and paper textures. */
export const READER_BG_SWATCHES = {
  light: ["#faf9f6", "#f5efe2", "#f2ead6", "#efe6d2"],
  dark: ["#14263d", "#122135", "#18293f", "#1b2f49"],
} as const;

export const TEXTURES = [
  { id: "laid", label: "Laid" },
  { id: "linen", label: "Linen" },
  { id: "grain", label: "Grain" },
  { id: "wove", label: "Wove" },
  { id: "vellum", label: "Vellum" },
] as const;

export type Texture = (typeof TEXTURES)[number];

export function textureById(id: string | null): Texture | null {
  return TEXTURES.find((texture) => texture.id === id) ?? null;
}

export const THEME_CHOICES = [
  { id: "light", label: "Light", paper: "light" },
  { id: "dark", label: "Night", paper: "night" },
] as const;

/** The sizes that sliders offer, in px. */
export const FONT_SLIDER_MIN = 12;
export const FONT_SLIDER_MAX = 28;
