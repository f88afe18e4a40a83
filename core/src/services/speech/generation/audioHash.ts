import type { Book } from "#core/data/backend/records/books.ts";
import { computeContentHash } from "#core/text/import/computeContentHash.ts";

/**
 * To be changed whenever the cues tell something else: older audio is then made anew. A book that is cut otherwise
 * needs no change here.
 */
const AUDIOBOOK_CUE_FORMAT = "tts-text-9-raw-offset-cues";

/** Names what audio is made from: one version of a text, cut in one way. */
export function audioHash({ content, contentHash }: Pick<Book, "content" | "contentHash">): string {
  return computeContentHash(`${contentHash || computeContentHash(content)}|${AUDIOBOOK_CUE_FORMAT}`);
}
