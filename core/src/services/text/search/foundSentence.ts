import { withAuthorsMarks, withoutFillers } from "../sentences/authorsMarks.ts";
import { displayToRawOffset, type EnrichedSentence, sentenceRawEnd } from "../sentences/sentences.ts";
import { patternOf } from "./patternOf.ts";

/** What a search has found, whatever page it is on. */
export interface FoundSentence {
  firstSentenceIdx: number;
  rawStart: number;
  rawEnd: number;
  /** The query's place in the book; the whole sentence where it has the words in other forms or in another order. */
  words: { rawStart: number; rawEnd: number };
  /** As the page has it. */
  context: string;
  /** Where the query stands in `context`. */
  matchOffsets: { start: number; length: number }[];
}

/** So much of the sentence stands before the match. */
const CONTEXT_HEAD = 30;

/** Tells what has been found for a query, sentence by sentence. */
export function foundSentences(query: string): (firstSentenceIdx: number, sentence: EnrichedSentence) => FoundSentence {
  const findQuery = queryFinder(query);
  return (firstSentenceIdx, sentence) => {
    const { rawStart, displayText } = sentence;
    const sentenceRange = { rawStart, rawEnd: sentenceRawEnd(sentence) };
    const marked = withAuthorsMarks(sentence);
    const match = findQuery(displayText);
    if (!match) {
      const context = withoutFillers(marked);
      return { firstSentenceIdx, ...sentenceRange, words: sentenceRange, context, matchOffsets: [] };
    }
    const start = contextStart(displayText, match.index);
    const end = match.index + match[0].length;
    const before = (start > 0 ? "…" : "") + withoutFillers(marked.slice(start, match.index));
    const hit = withoutFillers(marked.slice(match.index, end));
    return {
      firstSentenceIdx,
      ...sentenceRange,
      words: { rawStart: displayToRawOffset(sentence, match.index), rawEnd: displayToRawOffset(sentence, end) },
      context: before + hit + withoutFillers(marked.slice(end)),
      matchOffsets: [{ start: before.length, length: hit.length }],
    };
  };
}

/** Finds the query as it was typed, but for case and where its lines break. */
function queryFinder(query: string): (text: string) => RegExpExecArray | null {
  const pattern = new RegExp(query.split(/\s+/).map(patternOf).join("\\s+"), "iu");
  return (text) => pattern.exec(text);
}

function contextStart(text: string, matchStart: number): number {
  if (matchStart <= CONTEXT_HEAD) return 0;
  const from = matchStart - CONTEXT_HEAD;
  const blank = text.indexOf(" ", from);
  return blank >= 0 && blank < matchStart ? blank + 1 : from;
}
