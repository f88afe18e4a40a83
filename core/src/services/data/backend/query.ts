export type QueryParams = URLSearchParams | Record<string, string>;

/** The path with its query in form encoding. */
export function withQuery(path: string, params?: QueryParams): string {
  return `${path}?${new URLSearchParams(params)}`;
}
