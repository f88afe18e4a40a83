import { useEffect } from "react";
import { useLocation } from "react-router";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";

/** The queries with which screens were left, by their paths: the tab, the page, the search and the filters. */
const queries = new Map<string, string>();

/** The address of a screen as the reader left it. */
export function addressAsLeft(path: string): string {
  return path + (queries.get(path) ?? "");
}

/** Has ways back to this screen lead to the part of it that was shown. */
export function useKeptAddress(): void {
  const { pathname, search } = useLocation();
  useEffect(() => void queries.set(pathname, search), [pathname, search]);
}

onPersonLeaves({ forget: () => queries.clear() });
