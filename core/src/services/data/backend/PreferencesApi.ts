import { httpClient } from "#core/base/http/httpClient.ts";
import type { BookOverrides, BookSettings, ReadingPreferences } from "./records/preferences.ts";

const READING_PATH = "/api/v1/preferences/reading";
const pathOfBook = (bookId: string) => `/api/v1/books/${encodeURIComponent(bookId)}/settings`;

export const PreferencesApi = {
  getReadingPrefs: () => httpClient.get<{ prefs: ReadingPreferences }>(READING_PATH),

  putReadingPrefs: (prefs: ReadingPreferences) => httpClient.put<{ prefs: ReadingPreferences }>(READING_PATH, prefs),

  getBookSettings: (bookId: string) => httpClient.get<BookSettings>(pathOfBook(bookId)),

  putBookSettings: (bookId: string, prefs: BookOverrides) => httpClient.put(pathOfBook(bookId), prefs),

  deleteBookSettings: (bookId: string) => httpClient.delete(pathOfBook(bookId)),
};
