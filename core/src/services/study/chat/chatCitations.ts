import { onOneLine } from "#core/base/language/onOneLine.ts";
import { buildClassifiedParagraphsFromSentences } from "#core/text/paragraphs/classifiedParagraphs.ts";
import { sanitizeSentence } from "#core/text/sentences/sanitizeSentence.ts";
import { type SentenceRecord, sentenceRawEnd, sentencesOfPage } from "#core/text/sentences/sentences.ts";
import type { SentenceReader } from "#core/text/storage/SentenceReader.ts";

/**
 * The line that quotes the book, also where the model writes its beginning a little differently: "**CITE**：…", "[CITE:
 * …]".
 */
const CITE_LINE = /^[^\p{L}\p{N}]*CITE\**[:：]\**(.*)/u;
/** Finds a quotation that has no line of its own, but stands right behind the answer's last sentence. */
const BEFORE_CITE = /(?<=[.!?。！？]["”»]?) ?(?=\**CITE\**[:：])/g;
const AROUND_WORDS = /^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu;
/** The model is given related passages with their page numbers, and may quote these too. */
const PAGE_NUMBER = /\(p\. ?\d+\)/g;
/** Readings of Japanese words, 憚《はば》かる, and marks of footnotes[1]. A quotation may leave them out. */
const ASIDES = /《[^》]*》|｜|\[\w+\]/g;
/** Dashes, quotation marks and emphasis between words, which each model writes its own way. */
const BETWEEN_WORDS = /(?<=[\p{L}\p{N}])(?!'\p{L})[^\p{L}\p{M}\p{N}]+(?=[\p{L}\p{N}])/gu;

/** The sentence of the book that an answer rests on. */
export interface ChatCitation {
  /** The quoted words, with dots where the sentence goes on. */
  quote: string;
  page: number;
  /** The paragraph's number on the page, from 1; 0 for a heading. */
  paragraph: number;
  sentenceIdx: number;
  rawStart: number;
  rawEnd: number;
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
  // Some models put quotation marks around the words, or a full stop where the sentence goes on.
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
  return { quote: before + quoted + after, page, paragraph, sentenceIdx, rawStart, rawEnd: sentenceRawEnd(sentence) };
}

function inPlainWords(text: string): string {
  return onOneLine(text.replace(ASIDES, "").replace(BETWEEN_WORDS, " "));
}
