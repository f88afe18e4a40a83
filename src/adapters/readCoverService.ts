import type { CoverService } from "#core/base/registry/coverService.ts";

/** A setting of the build, as `https://HOST`. Where it is missing, no card waits for an answer from outside. */
export function readCoverService(): CoverService | undefined {
  const search: string | undefined = import.meta.env.VITE_COVER_SEARCH_HOST;
  const pictures: string | undefined = import.meta.env.VITE_COVER_PICTURE_HOST;
  return search && pictures ? { search: `${search}/search.json`, pictures: `${pictures}/b/id` } : undefined;
}
