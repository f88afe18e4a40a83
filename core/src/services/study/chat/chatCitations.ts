import { buildClassifiedParagraphsFromSentences } from "#core/text/paragraphs/classifiedParagraphs.ts";
import { onOneLine } from "#core/text/sentences/onOneLine.ts";
import { sanitizeSentence } from "#core/text/sentences/sanitizeSentence.ts";
import { type SentenceRecord, sentencesOfPage } from "#core/text/sentences/sentences.ts";
import type { SentenceReader } from "#core/text/storage/SentenceReader.ts";

/** As it was asked for, or nearly: "**CITE**：…", "[CITE: …]". */
const CITE_LINE = /^[^\p{L}\p{N}]*CITE\**[:：]\**(.*)/u;
/** Some put it right behind their last sentence. */
const BEFORE_CITE = /(?<=[.!?。！？]["”»]?) ?(?=\**CITE\**[:：])/g;
const AROUND_WORDS = /^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu;
/** Related passages come with it. */
const PAGE_NUMBER = /\(p\. ?\d+\)/g;
/** How Japanese texts say a word is read, 憚《はば》かる, and marks of footnotes[1]. Who quotes them may leave it out. */
const ASIDES = /《[^》]*》|｜|\[\w+\]/g;
/** Dashes, quotation marks and emphasis, which everybody writes their own way. */
const BETWEEN_WORDS = /(?<=[\p{L}\p{N}])(?!'\p{L})[^\p{L}\p{M}\p{N}]+(?=[\p{L}\p{N}])/gu;

/** The sentence of the book that an answer rests on. */
export interface ChatCitation {
  /** With dots where the sentence goes on. */
  quote: string;
  page: number;
  /** From 1 on the page; 0 for a heading. */
  paragraph: number;
  sentenceIdx: number;
  rawStart: number;
}

/** An answer without the last line, or lines, that quote the book, and the first of these quotations. */
export function splitCiteLine(text: string): { body: string; quote: string | null } {
  const lines = text.replace(BEFORE_CITE, "\n").split("\n");
  const bodyEnd = lines.findLastIndex((line) => /[\p{L}\p{N}]/u.test(line) && !CITE_LINE.test(line)) + 1;
  const [quote] = lines.slice(bodyEnd).flatMap((line) => CITE_LINE.exec(line)?.[1] ?? []);
  if (quote === undefined) return { body: text, quote: null };
  return { body: lines.slice(0, bodyEnd).join("\n").trimEnd(), quote: quote.trim() };
}

/** Finds each quotation that stands in the book word for word. The book must have its pages. */
export async function resolveChatCitations(
  quotes: readonly string[],
  reader: SentenceReader,
): Promise<Map<string, ChatCitation>> {
  const sentences = await reader.getAllSentences();
  const found = quotes.map((quote) => [quote, findQuote(quote, sentences)] as const);
  return new Map(found.filter((entry): entry is [string, ChatCitation] => entry[1] !== undefined));
}

function findQuote(quote: string, sentences: readonly SentenceRecord[]): ChatCitation | undefined {
  const quoted = onOneLine(quote.replace(PAGE_NUMBER, "").trim().replace(/^…|…$/g, ""));
  // Some put quotation marks around it, or a full stop where the sentence goes on.
  return findWords(quoted, sentences) ?? findWords(quoted.replace(AROUND_WORDS, ""), sentences);
}

function findWords(quoted: string, sentences: readonly SentenceRecord[]): ChatCitation | undefined {
  const needle = inPlainWords(sanitizeSentence(quoted).displayText);
  const [longestWord] = needle.split(" ").toSorted((a, b) => b.length - a.length);
  if (!longestWord) return undefined;
  // Most sentences are ruled out by one word, which spares a long book the rest.
  const holdsQuote = ({ displayText }: SentenceRecord) =>
    (displayText.includes(longestWord) || displayText.includes("《")) && inPlainWords(displayText).includes(needle);
  const sentence = sentences.find(holdsQuote);
  if (!sentence) return undefined;
  const { pageNumber: page, sentenceIdx, rawStart, paragraphIdx } = sentence;
  const text = inPlainWords(sentence.displayText);
  const before = text.startsWith(needle) ? "" : "…";
  const after = text.endsWith(needle) ? "" : "…";
  const onPage = buildClassifiedParagraphsFromSentences(sentencesOfPage(sentences, page));
  const paragraphs = onPage.filter(({ type }) => type !== "heading");
  const paragraph = paragraphs.findIndex((other) => other.paragraphIdx === paragraphIdx) + 1;
  return { quote: before + quoted + after, page, paragraph, sentenceIdx, rawStart };
}

function inPlainWords(text: string): string {
  return onOneLine(text.replace(ASIDES, "").replace(BETWEEN_WORDS, " "));
}
