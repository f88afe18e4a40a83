import { useEffect, useState } from "react";
import { HttpError } from "#core/base/http/HttpError.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { CatalogPage } from "#core/data/backend/records/catalog.ts";
import { searchCatalog } from "#core/home/searchCatalog.ts";

const CATALOG_SEARCH_DEBOUNCE_MS = 300;

type Answer = { page: CatalogPage } | { failure: "refused" | "unreachable" };

export type CatalogSearch = "nothing-asked" | "running" | Answer;

/** What the catalog has for a text that is being typed. */
export function useCatalogSearch(text: string): { search: CatalogSearch; retry: () => void } {
  const query = text.trim();
  const [attempt, setAttempt] = useState(0);
  const asked = `${attempt} ${query}`;
  const [last, setLast] = useState<{ asked: string; answer: Answer } | null>(null);

  useEffect(() => {
    if (query === "") return;
    let isCurrent = true;
    const timer = setTimeout(async () => {
      const answer = await ask(query);
      // Meanwhile the reader may have gone on typing.
      if (isCurrent) setLast({ asked, answer });
    }, CATALOG_SEARCH_DEBOUNCE_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [query, asked]);

  const search = query === "" ? "nothing-asked" : last?.asked === asked ? last.answer : "running";
  return { search, retry: () => setAttempt(attempt + 1) };
}

async function ask(query: string): Promise<Answer> {
  try {
    return { page: await searchCatalog(query) };
  } catch (error) {
    clientLogger.report.error("[LibraryTab] search failed", error, { query });
    return { failure: error instanceof HttpError ? "refused" : "unreachable" };
  }
}
