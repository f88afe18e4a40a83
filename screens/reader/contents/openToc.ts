import { notifyTocOpen } from "#core/reader/navigation.ts";
import { openBesidePage } from "../panels/besidePage.ts";

export function openToc(): void {
  openBesidePage("contents");
  notifyTocOpen();
}
