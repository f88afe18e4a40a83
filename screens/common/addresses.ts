import { platform } from "#core/base/registry/platform.ts";

export function vocabularyBookPath(bookId: string): string {
  return `/vocabulary/${encodeURIComponent(bookId)}`;
}

export const RECALL_QUERY = "recall";

/** The address that opens a book with its marks covered. */
export function recallBookPath(bookId: string): string {
  return `/read/${encodeURIComponent(bookId)}?${RECALL_QUERY}=1`;
}

export type SettingsSectionId = "account" | "reading" | "ai" | "language" | "voice" | "updater";

export const openAiSettings = (): void => openSection("ai");
export const openLanguageSettings = (): void => openSection("language");
export const openReadingSettings = (): void => openSection("reading");

function openSection(id: SettingsSectionId): void {
  platform.navigate(`/settings#${id}`);
}
