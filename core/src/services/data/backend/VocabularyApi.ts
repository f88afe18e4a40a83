import { httpClient, type RequestOptions } from "#core/base/http/httpClient.ts";
import { type QueryParams, withQuery } from "./query.ts";
import type {
  VocabularyCreateBody,
  VocabularyEntry,
  VocabularyEntryWithBook,
  VocabularyMigrateBody,
  VocabularySummary,
} from "./records/vocabulary.ts";

const PATH = "/api/v1/vocabulary";
const pathOf = (id: string) => `${PATH}/${encodeURIComponent(id)}`;

export const VocabularyApi = {
  listByBook(bookId: string, page?: number, pageSize?: number) {
    const params = new URLSearchParams({ bookId });
    if (page !== undefined) params.set("page", String(page));
    if (pageSize !== undefined) params.set("pageSize", String(pageSize));
    return httpClient.get<{ entries: VocabularyEntry[]; total: number }>(withQuery(PATH, params));
  },

  /** `first` is true for the user's first word. */
  create: (body: VocabularyCreateBody, options?: RequestOptions) =>
    httpClient.post<{ entry: VocabularyEntry; first: boolean }>(PATH, body, options),

  patchRawStart: (id: string, rawStart: number) => httpClient.patch(pathOf(id), { rawStart }),

  deleteById: (id: string) => httpClient.delete(pathOf(id)),

  /** Rewrites an entry to its lemma and full list of forms. */
  migrate: (id: string, body: VocabularyMigrateBody) =>
    httpClient.patch<{ entry: VocabularyEntry }>(`${pathOf(id)}/forms`, body),

  listAll: () => httpClient.get<{ entries: VocabularyEntryWithBook[] }>(`${PATH}/all`),

  /** Counts the words by book; without parameters, those of every book. */
  summary: (params?: QueryParams) => httpClient.get<VocabularySummary>(withQuery(`${PATH}/summary`, params)),
};
