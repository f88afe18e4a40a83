/**
 * Checks the catalogs of all languages, or of those named on the command line:
 *
 *     npm run check-catalogs -- de fr
 */
import { readFileSync } from "node:fs";
import { UI_LOCALE_IDS, type UiLocale } from "#core/base/locale/uiLocales.ts";
import { loadCatalogs } from "../loadCatalogs.ts";
import { catalogFaults, flatten, type Texts } from "./catalogFaults.ts";

/**
 * The first two arguments are Node and this script; the rest are languages.
 */
const named = process.argv.slice(2);
const unknown = named.filter((name) => !UI_LOCALE_IDS.some((id) => id === name));
// A misspelt language ends the run with status 2 before any catalog is loaded, which sets it apart
// from status 1 for faults.
if (unknown.length > 0) {
  console.error(`No language of the UI: ${unknown.join(", ")}. There are ${UI_LOCALE_IDS.join(", ")}.`);
  process.exit(2);
}

/**
 * English is loaded once, as the measure for every language. This happens outside `faultsOf`, so a
 * failure here ends the program instead of counting as a fault.
 */
const english = await textsOf("en");
const sameAsEnglish: Record<string, string[]> = readJson("sameAsEnglish.json");
const locales = named.length > 0 ? (named as UiLocale[]) : UI_LOCALE_IDS;
let faultCount = 0;

for (const locale of locales) {
  const faults = await faultsOf(locale);
  for (const fault of faults) console.error(`${locale}  ${fault}`);
  faultCount += faults.length;
}

if (faultCount > 0) {
  console.error(`\n${faultCount} ${faultCount === 1 ? "fault" : "faults"} in the catalogs.`);
  // Setting the code instead of calling `exit` lets pending output be written first.
  process.exitCode = 1;
} else {
  console.log(`Catalogs: ${locales.length} × ${Object.keys(english).length} texts without a fault.`);
}

/**
 * A catalog or list that can't be loaded becomes a single fault of its language, so the remaining
 * languages are still checked.
 */
async function faultsOf(locale: UiLocale): Promise<string[]> {
  try {
    return catalogFaults(locale, await textsOf(locale), {
      english,
      quoted: readJson(`quoted/${locale}.json`),
      sameAsEnglish: [...sameAsEnglish.everywhere!, ...(sameAsEnglish[locale] ?? [])],
    });
  } catch (error) {
    return [`can't be read: ${error instanceof Error ? error.message : error}`];
  }
}

/**
 * The prefix keeps a desktop key from overwriting the same key of the main catalog.
 */
async function textsOf(locale: UiLocale): Promise<Texts> {
  const { main, desktop } = await loadCatalogs(locale);
  const desktopTexts = Object.entries(desktop).map(([key, text]) => [`desktop:${key}`, text]);
  return { ...flatten(main), ...Object.fromEntries(desktopTexts) };
}

/**
 * The path is relative to this module, so the working directory doesn't matter.
 */
function readJson(path: string) {
  return JSON.parse(readFileSync(new URL(path, import.meta.url), "utf8"));
}
