/** Font sizes are stored on the desktop scale. The compact layout converts them. */

export const FONT_SIZE_MIN = 12;
export const FONT_SIZE_MAX = 32;

/** Sizes that go together. The reader isn't bound to them: the controls go pixel by pixel, between `FONT_SLIDER_MIN` and `_MAX`. */
export const DESKTOP_STEPS = [15, 16, 18, 20, 23] as const;
export const MOBILE_STEPS = [15, 16, 17, 19, 21] as const;
export const DESKTOP_DEFAULT_STEP = 3;
export const MOBILE_DEFAULT_STEP = 2;

export function defaultReaderFontSize(compact: boolean): number {
  return compact ? MOBILE_STEPS[MOBILE_DEFAULT_STEP] : DESKTOP_STEPS[DESKTOP_DEFAULT_STEP];
}

export function fontSizeForLayout(size: number, compact: boolean): number {
  return compact ? compactFontSizeOf(size) : size;
}

/**
 * Converts a size between two steps of the desktop scale into one between the same steps of the compact scale. Beyond
 * the last steps the slope stays the same.
 */
export function compactFontSizeOf(desktopSize: number): number {
  const last = DESKTOP_STEPS.length - 1;
  const found = DESKTOP_STEPS.findIndex((step) => step >= desktopSize);
  const upper = found < 0 ? last : Math.max(1, found);
  const stepsAround = (steps: readonly number[]) => [steps[upper - 1] ?? 0, steps[upper] ?? 0] as const;
  const [fromDesktop, toDesktop] = stepsAround(DESKTOP_STEPS);
  const [fromCompact, toCompact] = stepsAround(MOBILE_STEPS);
  return fromCompact + ((desktopSize - fromDesktop) * (toCompact - fromCompact)) / (toDesktop - fromDesktop);
}

/** The size that the settings show: the default step of the desktop scale while none was chosen. */
export function settingsFontSize(size: number, isDefault: boolean, compact: boolean): number {
  return isDefault ? DESKTOP_STEPS[compact ? MOBILE_DEFAULT_STEP : DESKTOP_DEFAULT_STEP] : size;
}
