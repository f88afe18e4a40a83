/** How much the reader offers in a language: all tools, some of them, or the pages alone. */
export type FeatureLevel = "full" | "basic" | "reading";

interface BookLanguage {
  code: string;
  /** The language's English name, whatever the language of the UI. */
  name: string;
  level: FeatureLevel;
}

/** The languages that a book can be in, in the order of their pickers. */
export const BOOK_LANGUAGES: readonly BookLanguage[] = [
  { code: "de", name: "German", level: "full" },
  { code: "en", name: "English", level: "full" },
  { code: "fr", name: "French", level: "full" },
  { code: "es", name: "Spanish", level: "full" },
  { code: "it", name: "Italian", level: "full" },
  { code: "pt", name: "Portuguese", level: "full" },
  { code: "nl", name: "Dutch", level: "full" },
  { code: "ru", name: "Russian", level: "basic" },
  { code: "zh", name: "Chinese", level: "reading" },
  { code: "ja", name: "Japanese", level: "reading" },
  { code: "ko", name: "Korean", level: "reading" },
];

export const BOOK_LANGUAGE_CODES: readonly string[] = BOOK_LANGUAGES.map(({ code }) => code);

/** A language's English name; for one that no book can be in, its code. */
export function bookLanguageName(code: string): string {
  return BOOK_LANGUAGES.find((language) => language.code === code)?.name ?? code;
}

/** Whether word taps, the selection bar and the vocabulary panel are there for the book. */
export function isFullFeatureBook(book: { language?: string | null } | null | undefined): boolean {
  const code = book?.language || "de";
  return BOOK_LANGUAGES.some((language) => language.code === code && language.level === "full");
}
