export interface UrlLocation {
  pathname: string;
  params: URLSearchParams;
  /** Goes to a path with its query, in place of the current history entry. */
  replace(url: string): void;
}

export type UrlLocationHook = () => UrlLocation;

let locationHook: UrlLocationHook | undefined;

export function setUrlLocationHook(hook: UrlLocationHook): void {
  locationHook = hook;
}

export function useUrlLocation(): UrlLocation {
  if (!locationHook) {
    throw new Error("UrlLocationHook not installed — each shell installs its router's reader with setUrlLocationHook");
  }
  return locationHook();
}

function replaceParams(location: UrlLocation, change: (params: URLSearchParams) => void): void {
  const params = new URLSearchParams(location.params);
  change(params);
  const query = params.toString();
  location.replace(query ? `${location.pathname}?${query}` : location.pathname);
}

function countFrom(text: string | null, fallback: number): number {
  const value = Math.floor(Number(text));
  return value && Number.isFinite(value) ? Math.max(1, value) : fallback;
}

export interface UrlPage {
  page: number;
  pageSize: number;
  go(page: number): void;
  reset(): void;
}

/** The list page kept in the address. */
export function useUrlPage(defaultPageSize: number): UrlPage {
  const location = useUrlLocation();
  const go = (page: number) =>
    replaceParams(location, (params) => (page === 1 ? params.delete("page") : params.set("page", String(page))));
  return {
    page: countFrom(location.params.get("page"), 1),
    pageSize: countFrom(location.params.get("pageSize"), defaultPageSize),
    go,
    reset: () => go(1),
  };
}

/** A filter kept in the address. Changing it starts the list again on its first page. */
export function useUrlParam(name: string, defaultValue: string): { value: string; set(value: string): void } {
  const location = useUrlLocation();
  return {
    value: location.params.get(name) ?? defaultValue,
    set: (value) =>
      replaceParams(location, (params) => {
        if (value === defaultValue) params.delete(name);
        else params.set(name, value);
        params.delete("page");
      }),
  };
}
