import { CJK } from "#core/base/language/cjk.ts";
import type { ScriptSubset } from "#core/base/language/languageConfig.ts";
import { fontsForSubsets } from "#core/base/registry/fontLookup.ts";

const CJK_SUBSETS: ScriptSubset[] = ["chinese-simplified", "chinese-traditional", "japanese", "korean"];
const HANGUL = "\\u1100-\\u11ff\\u3130-\\u318f\\ua960-\\ua97f\\uac00-\\ud7ff";
/** The first halves of rare ideographs, which are written in two units. */
const RARE_IDEOGRAPHS = "\\ud840-\\ud88d";
const CJK_CHARACTER = new RegExp(`[${CJK}${HANGUL}${RARE_IDEOGRAPHS}]`);

let latest = { text: "", hasCjk: false };

/** Whether a text has any Chinese, Japanese or Korean character. Known at once for the text asked about last. */
export function hasCjkCharacter(text: string): boolean {
  if (latest.text !== text) latest = { text, hasCjk: CJK_CHARACTER.test(text) };
  return latest.hasCjk;
}

/**
 * Leaves the families for Chinese, Japanese and Korean out of a CSS font stack. They come in hundreds of files: text in a
 * script that none of them has would be looked up in each, which takes most of the time of its layout.
 */
export function withoutCjkFamilies(fontStack: string): string {
  const cjkFamilies = fontsForSubsets(CJK_SUBSETS).map(({ primaryFamily }) => primaryFamily);
  return fontStack
    .split(", ")
    .filter((family) => !cjkFamilies.includes(family))
    .join(", ");
}
