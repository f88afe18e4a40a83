import { httpClient, type RequestOptions } from "#core/base/http/httpClient.ts";
import { type QueryParams, unlessChangedSince, withQuery } from "./query.ts";
import type { Note, NoteCreateBody, NotesPage, NotesSummary, NoteUpdateBody } from "./records/notes.ts";

const PATH = "/api/v1/notes";
const pathOf = (id: string) => `${PATH}/${encodeURIComponent(id)}`;

export const NotesApi = {
  listByBook: (bookId: string, options?: RequestOptions) =>
    httpClient.get<{ notes: Note[] }>(`/api/v1/books/${encodeURIComponent(bookId)}/notes`, options),

  listAll: (params: QueryParams) => httpClient.get<NotesPage>(withQuery(PATH, params)),

  summary: () => httpClient.get<NotesSummary>(`${PATH}/summary`),

  create: (body: NoteCreateBody, options?: RequestOptions) => httpClient.post<{ note: Note }>(PATH, body, options),

  update: (id: string, body: NoteUpdateBody, madeOn?: Note) =>
    httpClient.put<{ note: Note }>(unlessChangedSince(pathOf(id), madeOn), body),

  deleteById: (id: string, madeOn?: Note) => httpClient.delete(unlessChangedSince(pathOf(id), madeOn)),
};
