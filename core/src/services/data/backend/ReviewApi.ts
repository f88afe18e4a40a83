import { httpClient, type RequestOptions } from "#core/base/http/httpClient.ts";
import { type QueryParams, withQuery } from "./query.ts";
import type { DueList, GradeBody, ReviewState, ReviewStats } from "./records/vocabulary.ts";

export const ReviewApi = {
  fetchDue: (params?: QueryParams) => httpClient.get<DueList>(withQuery("/api/v1/reviews/due", params)),

  fetchStats: () => httpClient.get<ReviewStats>("/api/v1/reviews/stats"),

  fetchStatsByBook: () =>
    httpClient.get<{ books: (ReviewStats & { bookId: string | null })[] }>("/api/v1/reviews/stats/by-book"),

  submitGrade: (body: GradeBody, options?: RequestOptions) =>
    httpClient.post<ReviewState>("/api/v1/reviews/grades", body, options),
};
