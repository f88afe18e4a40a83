/** `h` in degrees, `s` and `v` from 0 to 1. */
export interface Hsv {
  h: number;
  s: number;
  v: number;
}

/** Converts a colour. Anything but six hexadecimal digits counts as black. */
export function hexToHsv(hex: string): Hsv {
  const digits = /^#?([\da-f]{6})$/i.exec(hex)?.[1] ?? "000000";
  const [r, g, b] = [0, 2, 4].map((at) => Number.parseInt(digits.slice(at, at + 2), 16) / 255) as [
    number,
    number,
    number,
  ];
  const max = Math.max(r, g, b);
  const delta = max - Math.min(r, g, b);
  // The sector is negative where red leads and blue exceeds green: #ff0080 gives about -0.5, thus
  // -30 degrees, which the line below wraps to 330.
  const sector =
    delta === 0 ? 0 : max === r ? ((g - b) / delta) % 6 : max === g ? (b - r) / delta + 2 : (r - g) / delta + 4;
  return { h: (sector * 60 + 360) % 360, s: max === 0 ? 0 : delta / max, v: max };
}

export function hsvToHex({ h, s, v }: Hsv): string {
  const channel = (n: number) => {
    // For pure green (`h` 120), `n` of 5, 3 and 1 gives `k` of 1, 5 and 3. The clamped values 1, 0
    // and 1 then make 00, ff and 00.
    const k = (n + h / 60) % 6;
    const value = Math.round(255 * (v - v * s * clampToOne(Math.min(k, 4 - k))));
    return value.toString(16).padStart(2, "0");
  };
  return `#${channel(5)}${channel(3)}${channel(1)}`;
}

export function clampToOne(value: number): number {
  return Math.min(1, Math.max(0, value));
}
