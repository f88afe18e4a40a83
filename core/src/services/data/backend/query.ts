export type QueryParams = URLSearchParams | Record<string, string>;

/** The path with its query in form encoding; without parameters there is no "?". */
export function withQuery(path: string, params?: QueryParams): string {
  const query = new URLSearchParams(params).toString();
  return query === "" ? path : `${path}?${query}`;
}
