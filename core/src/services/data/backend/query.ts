export type QueryParams = URLSearchParams | Record<string, string>;

/** The path with its query in form encoding; without parameters there is no "?". */
export function withQuery(path: string, params?: QueryParams): string {
  const query = new URLSearchParams(params).toString();
  return query === "" ? path : `${path}?${query}`;
}

/**
 * For a change or a deletion that was made on a version of a record: the backend answers 412 if somebody has changed the
 * record since. One that doesn't know this carries it out.
 */
export function unlessChangedSince(path: string, version?: { updatedAt: string }): string {
  return withQuery(path, version && { unlessChangedSince: version.updatedAt });
}
