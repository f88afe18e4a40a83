import { messageOf } from "#core/base/logging/messageOf.ts";
import { type ChapterSources, sentenceStartOffsets } from "../chapters/tocResolution.ts";
import { enrichText } from "./enrichText.ts";
import { identityMap, isIdentityMap } from "./identityMap.ts";
import type { EnrichedSentence } from "./sentences.ts";

/** "init" asks for a book's sentences, "starts" only for the raw offsets at which they begin. */
export type ToEnrichmentWorker =
  { kind: "init"; rawContent: string; chapters: ChapterSources } | { kind: "starts"; rawContent: string };

export type FromEnrichmentWorker =
  | { kind: "sentences"; sentences: PackedSentence[] }
  | { kind: "done" }
  | { kind: "starts"; starts: Uint32Array<ArrayBuffer> }
  | { kind: "error"; message: string };

/** Only what the page can't take from the raw text, which it has: messages of a long book are copied on its thread. */
interface PackedSentence {
  rawLength: number;
  paragraphIdx: number;
  isChapterHeading: boolean;
  /** Left out where it equals the raw text. */
  displayText?: string;
  /** Left out where each display unit comes from the raw unit at the same place. */
  displayToRaw?: Uint32Array;
}

/** The worker's whole work: answers one message with one or more. */
export function answerEnrichmentMessage(
  message: ToEnrichmentWorker,
  post: (answer: FromEnrichmentWorker, transfer?: ArrayBuffer[]) => void,
): void {
  try {
    if (message.kind === "init") {
      for (const sentences of enrichText(message.rawContent, message.chapters)) {
        post({ kind: "sentences", sentences: sentences.map(packSentence) });
      }
      post({ kind: "done" });
    } else if (message.kind === "starts") {
      const starts = sentenceStartOffsets(message.rawContent);
      post({ kind: "starts", starts }, [starts.buffer]);
    }
  } catch (error) {
    post({ kind: "error", message: messageOf(error) });
  }
}

function packSentence(sentence: EnrichedSentence): PackedSentence {
  const { rawText, displayText, displayToRaw, paragraphIdx, isChapterHeading } = sentence;
  const packed: PackedSentence = { rawLength: rawText.length, paragraphIdx, isChapterHeading };
  if (displayText !== rawText) packed.displayText = displayText;
  if (!isIdentityMap(displayToRaw)) packed.displayToRaw = Uint32Array.from(displayToRaw);
  return packed;
}

/** Turns the packed sentences of a text, which must come in order, back into what `enrichText` made. */
export function sentenceUnpacker(rawContent: string): (sentence: PackedSentence) => EnrichedSentence {
  let rawStart = 0;
  let displayStart = 0;
  return ({ rawLength, paragraphIdx, isChapterHeading, displayText, displayToRaw }) => {
    const rawText = rawContent.slice(rawStart, rawStart + rawLength);
    const shown = displayText ?? rawText;
    const sentence = {
      rawText,
      displayText: shown,
      paragraphIdx,
      rawStart,
      displayStart,
      displayToRaw: displayToRaw ?? identityMap(shown.length),
      isChapterHeading,
    };
    rawStart += rawLength;
    displayStart += shown.length;
    return sentence;
  };
}
