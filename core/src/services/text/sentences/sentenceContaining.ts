import { segmentSentences } from "./segmentSentences.ts";

const CONTEXT_MAX_CHARS = 500;

/** The first sentence in which a word occurs: the context it is looked up with. */
export function sentenceContaining(text: string, word: string): string | undefined {
  const wanted = word.toLowerCase();
  const sentence = segmentSentences(text).find((candidate) => candidate.toLowerCase().includes(wanted));
  return sentence && contextAround(sentence, sentence.toLowerCase().indexOf(wanted));
}

/** A sentence as the context of what stands at a place in it. Of a very long one, whole words around that place. */
export function contextAround(sentence: string, place: number): string {
  const latestStart = sentence.length - CONTEXT_MAX_CHARS;
  const start = Math.max(0, Math.min(place - CONTEXT_MAX_CHARS / 2, latestStart));
  const part = sentence.slice(start, start + CONTEXT_MAX_CHARS);
  const fromWord = start > 0 ? part.replace(/^\S{0,99}\s/, "") : part;
  return (start < latestStart ? fromWord.replace(/\s\S{0,99}$/, "") : fromWord).trim();
}
