import { bookLanguageLabel, hasBookLanguageLabel } from "#core/base/language/bookLanguageLabel.ts";
import type { DesktopTranslate, Translate } from "#core/base/locale/translate.ts";
import type { LanguageCount } from "#core/data/backend/records/books.ts";
import { thisComputerLabelKey } from "#core/home/thisComputer.ts";

export function shelfLanguageOptions(counts: readonly LanguageCount[], t: Translate) {
  const all = counts.reduce((sum, { count }) => sum + count, 0);
  const languages = counts.flatMap(({ language, count }) => {
    if (!hasBookLanguageLabel(language)) return [];
    return { value: language, label: bookLanguageLabel(language, t), count: String(count) };
  });
  return [{ value: "all", label: t("home.allLanguages"), count: String(all) }, ...languages];
}

export function shelfSortOptions(t: Translate) {
  return [
    { value: "recent", label: t("home.sortRecent") },
    { value: "progress", label: t("home.sortProgress") },
  ];
}

export function shelfStoreOptions(t: Translate, desktopT: DesktopTranslate) {
  return [
    { value: "all", label: t("home.tabs.filterAll") },
    { value: "cloud", label: desktopT("upload.dest.cloudLabel") },
    { value: "local", label: desktopT(thisComputerLabelKey()) },
  ];
}

/** "4 Books". A noun on its own can't agree with the number, so it comes from the text that counts books and words. */
export function shelfStatsText(total: number, t: Translate): string {
  const [books = ""] = t("vocab.booksWithWords", { books: total, count: 0 }).split(" · ");
  return books.replace(/\p{L}/u, (letter) => letter.toUpperCase());
}
