/*
 * Searches the catalog through its repository and reports each outcome to the analytics, a failure
 * with its reason before the error goes on to the caller.
 */
import { analytics } from "#core/base/analytics/analytics.ts";
import { CatalogSearch, CatalogSearchFail } from "#core/base/analytics/analyticsEvents.ts";
import { countBucket, ioFailReason } from "#core/base/analytics/buckets.ts";
import { httpStatusOf } from "#core/base/http/HttpError.ts";
import type { CatalogPage } from "#core/data/backend/records/catalog.ts";
import { getCatalogRepository } from "#core/data/repositories.ts";

export const CATALOG_PAGE_SIZE = 40;

/** Books that nobody owns any more, the best matches first. */
export async function searchCatalog(query: string, pageSize = CATALOG_PAGE_SIZE): Promise<CatalogPage> {
  const q = query.trim();
  try {
    // For blank input q is an empty string, and spreading that adds nothing: the request then has
    // no q at all.
    const page = await getCatalogRepository().search({ pageSize: String(pageSize), ...(q && { q }) });
    analytics.track(CatalogSearch, { has_query: q !== "", results_bucket: countBucket(page.totalHits) });
    return page;
  } catch (error) {
    analytics.track(CatalogSearchFail, { reason: ioFailReason(httpStatusOf(error)) });
    throw error;
  }
}
