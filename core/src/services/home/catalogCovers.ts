/*
 * Finds the picture a catalog card shows and hands it to React through a hook. A lookup passes
 * along a chain of resolvers, Open Library first and then the catalog's own picture, and stops at
 * the first address found. The chain is made on first use and shared by all cards, so they also
 * share the memory of what Open Library answered. The hook drops answers that come after its book
 * has changed, yet still counts them in the analytics.
 */
import { useEffect, useState } from "react";
import { analytics } from "#core/base/analytics/analytics.ts";
import { CatalogCoverResolved } from "#core/base/analytics/analyticsEvents.ts";
import { fetchWithRetry } from "#core/base/http/fetchWithTimeout.ts";
import { resolveApiUrl } from "#core/base/registry/apiOrigin.ts";
import { getCoverService } from "#core/base/registry/coverService.ts";
import type { CatalogBook } from "#core/data/backend/records/catalog.ts";

const OPEN_LIBRARY_FIELDS = "cover_i,cover_edition_key,key";
const COVER_CACHE_MAX = 5000;

/** Looks for the cover picture of a catalog book; null when there is none. */
export interface CoverResolver {
  resolve(book: CatalogBook): Promise<string | null>;
}

/** Asks Open Library once for each book, as long as the program runs. */
export class OpenLibraryCoverResolver implements CoverResolver {
  readonly #cache = new Map<string, string | null>();

  async resolve(book: CatalogBook): Promise<string | null> {
    const cached = this.#cache.get(book.id);
    // Only undefined means "not asked yet": a stored null says that no picture was found, and
    // saves a second request.
    if (cached !== undefined) return cached;
    const url = await this.fetchCover(book);
    this.cacheSet(book.id, url);
    return url;
  }

  async fetchCover(book: CatalogBook): Promise<string | null> {
    const query = openLibraryQuery(book);
    const service = getCoverService();
    if (!query || !service) return null;
    try {
      const params = new URLSearchParams({ q: query, fields: OPEN_LIBRARY_FIELDS, limit: "1" });
      const response = await fetchWithRetry(`${service.search}?${params}`, { method: "GET" });
      // A response that isn't ok gives false, and a missing document or cover_i gives undefined,
      // so either ends as null below.
      const coverId = response.ok && (await response.json()).docs?.[0]?.cover_i;
      return coverId ? `${service.pictures}/${coverId}-M.jpg` : null;
    } catch {
      // Without the picture the cover is drawn.
      return null;
    }
  }

  cacheSet(id: string, url: string | null): void {
    // A Map keeps the order of insertion, so its first key is the one stored longest ago. Reading
    // an entry doesn't renew its place.
    const [oldest] = this.#cache.keys();
    if (this.#cache.size >= COVER_CACHE_MAX && oldest !== undefined) this.#cache.delete(oldest);
    this.#cache.set(id, url);
  }
}

/** The picture that the catalog itself names. */
export class OwnCoverResolver implements CoverResolver {
  async resolve({ formats }: CatalogBook): Promise<string | null> {
    return formats.cover ? resolveApiUrl(formats.cover) : null;
  }
}

/** Takes the first picture that one of its resolvers finds. */
export class CoverResolverChain implements CoverResolver {
  readonly #resolvers: readonly CoverResolver[];

  constructor(...resolvers: CoverResolver[]) {
    this.#resolvers = resolvers;
  }

  async resolve(book: CatalogBook): Promise<string | null> {
    // One after another rather than together: a later resolver is asked only if those before it
    // found nothing.
    for (const resolver of this.#resolvers) {
      const url = await resolver.resolve(book);
      if (url) return url;
    }
    return null;
  }
}

export function createDefaultCoverChain(): CoverResolverChain {
  return new CoverResolverChain(new OpenLibraryCoverResolver(), new OwnCoverResolver());
}

let chain: CoverResolverChain | undefined;

export function catalogCoverResolver(): CoverResolverChain {
  chain ??= createDefaultCoverChain();
  return chain;
}

export function openLibraryQuery({ source, sourceId, title, authors }: CatalogBook): string | null {
  // This comes before the check of the title, so a Gutenberg book without a title can still be
  // looked up.
  if (source === "gutenberg") return `id_project_gutenberg:${sourceId}`;
  if (!title) return null;
  const author = authors[0]?.name;
  return author ? `title:"${title}" author:"${author}"` : `title:"${title}"`;
}

export function coverSourceOf(url: string | null): "open-library" | "gutenberg" | "none" {
  if (!url) return "none";
  const service = getCoverService();
  return service && url.startsWith(service.pictures) ? "open-library" : "gutenberg";
}

/** The cover picture of a catalog card; null while there is none to show. */
export function useCatalogCover(book: CatalogBook): { coverUrl: string | null; onError: () => void } {
  const [coverUrl, setCoverUrl] = useState<string | null>(null);
  useEffect(() => {
    // Each run of the effect has its own flag. Its cleanup lowers it, so a slow answer for the
    // previous book can't replace the picture of the present one.
    let isShown = true;
    setCoverUrl(null);
    void catalogCoverResolver()
      .resolve(book)
      .then((url) => {
        if (isShown) setCoverUrl(url);
        analytics.track(CatalogCoverResolved, {
          source: coverSourceOf(url),
          resolved: url !== null,
          catalogBookId: book.id,
        });
      });
    return () => {
      isShown = false;
    };
  }, [book]);
  // A picture that fails to load is taken away, as if none had been found.
  return { coverUrl, onError: () => setCoverUrl(null) };
}
