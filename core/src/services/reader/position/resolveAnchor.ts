import { pageByRawOffset } from "#core/text/pages/pages.ts";
import { anchorTokens, bestTokenRun, type TokenRun } from "#core/text/sentences/sentenceContext.ts";
import { type SentenceRecord, sentenceAtRawOffset } from "#core/text/sentences/sentences.ts";
import type { SentenceReader } from "#core/text/storage/SentenceReader.ts";

const TOKEN_ALIGN_MIN = 3;
/** How many sentences are compared before the page gets a turn. Otherwise the reader would feel it. */
const SENTENCES_AT_A_TIME = 1000;

export interface SavedPosition {
  /** The beginning of the sentence at the top of the page. */
  text: string;
  rawStart: number | null;
}

export interface FoundAnchor {
  sentence: SentenceRecord;
  via: "rawStart-exact" | "displayText-includes" | "token-align" | "rawContent-indexOf";
}

/** Looks a saved position up in a book whose pages are ready: by its offset, or else by its text. */
export async function resolveAnchor(
  reader: SentenceReader,
  rawContent: string,
  { text, rawStart }: SavedPosition,
): Promise<FoundAnchor | null> {
  if (rawStart !== null) {
    const sentence = await sentenceHolding(reader, rawStart);
    if (sentence) return { sentence, via: "rawStart-exact" };
  }
  const quotation = text.trim();
  if (!quotation) return null;

  const sentences = await reader.getAllSentences();
  const quoted = sentences.find((sentence) => sentence.displayText.includes(quotation));
  if (quoted) return { sentence: quoted, via: "displayText-includes" };
  const alike = await tokenAlignScan(sentences, quotation);
  if (alike) return { sentence: alike, via: "token-align" };
  const rawOffset = rawContent.indexOf(text);
  const inRawText = rawOffset < 0 ? null : sentenceAtRawOffset(sentences, rawOffset);
  return inRawText && { sentence: inRawText, via: "rawContent-indexOf" };
}

async function sentenceHolding(reader: SentenceReader, rawOffset: number): Promise<SentenceRecord | null> {
  const pages = await reader.getPageBoundaries();
  if (pages.length === 0) return null;
  const page = await reader.getPage(pageByRawOffset({ pages }, rawOffset));
  return sentenceAtRawOffset(page.sentences, rawOffset);
}

/** Finds a quotation of which some words have changed since. */
async function tokenAlignScan(sentences: readonly SentenceRecord[], quotation: string): Promise<SentenceRecord | null> {
  const tokens = anchorTokens(quotation);
  let best: TokenRun<SentenceRecord> | null = null;
  for (let start = 0; start < sentences.length; start += SENTENCES_AT_A_TIME) {
    const run = bestTokenRun(tokens, sentences.slice(start, start + SENTENCES_AT_A_TIME));
    if (run && run.length > (best?.length ?? 0)) best = run;
    await new Promise((resolve) => setTimeout(resolve));
  }
  return best && best.length >= TOKEN_ALIGN_MIN ? best.sentence : null;
}
