import type { DesktopTranslate, Translate } from "#core/base/locale/translate.ts";

/** A text named in a table, from whichever catalog has it: `(t) => t("settings.title")`. */
export type LabelText = (t: Translate, desktopT: DesktopTranslate) => string;
