import { hexToHsv } from "./hsv.ts";

/** The plain colours by their hues, in degrees. Each goes up to the next. */
const HUES = [
  [15, "red"],
  [42, "orange"],
  [70, "yellow"],
  [170, "green"],
  [255, "blue"],
  [295, "purple"],
  [345, "pink"],
  [360, "red"],
] as const;

/** The plain colour that somebody would call a shade by. */
export function plainColor(hex: string) {
  const { h, s, v } = hexToHsv(hex);
  if (v < 0.14 || (s < 0.25 && v < 0.3)) return "black";
  if (s < 0.15) return v > 0.85 ? "white" : "grey";
  const name = HUES.find(([end]) => h <= end)?.[1] ?? "red";
  return (name === "orange" || name === "yellow") && v < 0.6 ? "brown" : name;
}
