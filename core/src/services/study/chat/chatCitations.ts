import { buildClassifiedParagraphsFromSentences } from "#core/text/paragraphs/classifiedParagraphs.ts";
import { onOneLine } from "#core/text/sentences/onOneLine.ts";
import { sanitizeSentence } from "#core/text/sentences/sanitizeSentence.ts";
import { type SentenceRecord, sentencesOfPage } from "#core/text/sentences/sentences.ts";
import type { SentenceReader } from "#core/text/storage/SentenceReader.ts";
import { CITE_MARKER } from "./chatPrompt.ts";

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

/** An answer without its last line, when that line quotes the book. */
export function splitCiteLine(text: string): { body: string; quote: string | null } {
  const lineStart = text.trimEnd().lastIndexOf("\n") + 1;
  const line = text.slice(lineStart).trim();
  if (!line.startsWith(CITE_MARKER)) return { body: text, quote: null };
  return { body: text.slice(0, lineStart).trimEnd(), quote: line.slice(CITE_MARKER.length).trim() };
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
  const quoted = onOneLine(quote.trim().replace(/^…|…$/g, ""));
  const needle = sanitizeSentence(quoted).displayText;
  const [firstWord] = needle.split(" ", 1);
  if (!firstWord) return undefined;
  // Most sentences are ruled out by one word, which spares a long book the rest.
  const holdsQuote = ({ displayText }: SentenceRecord) =>
    displayText.includes(firstWord) && onOneLine(displayText).includes(needle);
  const sentence = sentences.find(holdsQuote);
  if (!sentence) return undefined;
  const { pageNumber: page, sentenceIdx, rawStart, paragraphIdx } = sentence;
  const text = onOneLine(sentence.displayText);
  const before = text.startsWith(needle) ? "" : "…";
  const after = text.endsWith(needle) ? "" : "…";
  const onPage = buildClassifiedParagraphsFromSentences(sentencesOfPage(sentences, page));
  const paragraphs = onPage.filter(({ type }) => type !== "heading");
  const paragraph = paragraphs.findIndex((other) => other.paragraphIdx === paragraphIdx) + 1;
  return { quote: before + quoted + after, page, paragraph, sentenceIdx, rawStart };
}
