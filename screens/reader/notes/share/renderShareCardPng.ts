import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { usedFontFaces } from "./usedFontFaces.ts";

export const SHARE_CARD_WIDTH = 900;
const SCALE = 2;

/** A colour of the style sheet. */
function cssVar(name: string): string {
  const value = getComputedStyle(document.documentElement).getPropertyValue(name).trim();
  if (!value) throw new Error(`[cssVar] ${name} has no value`);
  return value;
}

export async function renderShareCardPng(card: HTMLElement): Promise<Blob | null> {
  try {
    const { domToBlob } = await import("modern-screenshot");
    return await domToBlob(card, {
      width: SHARE_CARD_WIDTH,
      scale: SCALE,
      type: "image/png",
      backgroundColor: cssVar("--panel-bg"),
      font: { cssText: await usedFontFaces(card) },
    });
  } catch (error) {
    clientLogger.report.error("[shareCard] render failed", error);
    return null;
  }
}
