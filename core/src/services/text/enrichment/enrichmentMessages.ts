import { messageOf } from "#core/base/logging/messageOf.ts";
import { type ChapterSources, sentenceStartOffsets } from "../chapters/tocResolution.ts";
import { identityMap, isIdentityMap } from "../sentences/identityMap.ts";
import type { EnrichedSentence } from "../sentences/sentences.ts";
import { enrichText } from "./enrichText.ts";

/** "init" asks for the sentences of a text, "starts" only for the raw offsets at which they begin. */
export type EnrichmentQuestion = { kind: "init"; chapters: ChapterSources } | { kind: "starts" };

/** The text comes first, in pieces. */
export type ToEnrichmentWorker = { kind: "text"; piece: string } | EnrichmentQuestion;

export type FromEnrichmentWorker =
  | ({ kind: "sentences" } & PackedPortion)
  | { kind: "done" }
  | { kind: "starts"; starts: Uint32Array<ArrayBuffer> }
  | { kind: "error"; message: string };

interface PackedPortion {
  sentences: PackedSentence[];
  /** The offset maps of them all, one behind the other: a buffer for each would take more room than what it holds. */
  maps: Uint32Array<ArrayBuffer>;
}

/** Only what the page can't take from the raw text, which it has: messages of a long book are copied on its thread. */
interface PackedSentence {
  rawLength: number;
  paragraphIdx: number;
  isChapterHeading: boolean;
  /** What is shown, left out where it equals the raw text. */
  displayText?: string;
  /**
   * The place in `maps` where its offset map begins. Left out where each display unit comes from the raw unit at the
   * same place.
   */
  mapStart?: number;
}

/**
 * A text without line ends comes in one portion, and the page would unpack millions of sentences in one go. More than the
 * first portion ever has, which the page may have made itself.
 */
const SENTENCES_PER_MESSAGE = 40_000;

type Post = (answer: FromEnrichmentWorker, transfer?: ArrayBuffer[]) => void;

/** The worker's whole work: gives what takes its messages. A question is answered with one message or more. */
export function enrichmentAnswerer(post: Post): (message: ToEnrichmentWorker) => void {
  let rawContent = "";
  return (message) => {
    try {
      if (message.kind === "text") {
        rawContent += message.piece;
      } else if (message.kind === "init") {
        postSentences(rawContent, message.chapters, post);
      } else if (message.kind === "starts") {
        const starts = sentenceStartOffsets(rawContent);
        post({ kind: "starts", starts }, [starts.buffer]);
      }
    } catch (error) {
      post({ kind: "error", message: messageOf(error) });
    }
  };
}

export function postSentences(rawContent: string, chapters: ChapterSources, post: Post): void {
  for (const sentences of enrichText(rawContent, chapters)) {
    for (let start = 0; start < sentences.length; start += SENTENCES_PER_MESSAGE) {
      const portion = packSentences(sentences.slice(start, start + SENTENCES_PER_MESSAGE));
      post({ kind: "sentences", ...portion }, [portion.maps.buffer]);
    }
  }
  post({ kind: "done" });
}

function packSentences(sentences: readonly EnrichedSentence[]): PackedPortion {
  const maps: ArrayLike<number>[] = [];
  let mapsEnd = 0;
  const packed = sentences.map(({ rawText, displayText, displayToRaw, paragraphIdx, isChapterHeading }) => {
    const sentence: PackedSentence = { rawLength: rawText.length, paragraphIdx, isChapterHeading };
    if (displayText !== rawText) sentence.displayText = displayText;
    // Read from the database, such a text has this map too. In scripts with combining marks most have another one.
    if (rawText.startsWith(displayText) || isIdentityMap(displayToRaw)) return sentence;
    sentence.mapStart = mapsEnd;
    maps.push(displayToRaw);
    mapsEnd += displayToRaw.length;
    return sentence;
  });
  const joined = new Uint32Array(mapsEnd);
  let end = 0;
  for (const map of maps) {
    joined.set(map, end);
    end += map.length;
  }
  return { sentences: packed, maps: joined };
}

/** Turns the packed portions of a text, which must come in order, back into what `enrichText` made. */
export function portionUnpacker(rawContent: string): (portion: PackedPortion) => EnrichedSentence[] {
  let rawStart = 0;
  let displayStart = 0;
  return ({ sentences, maps }) =>
    sentences.map(({ rawLength, paragraphIdx, isChapterHeading, displayText, mapStart }) => {
      const rawText = rawContent.slice(rawStart, rawStart + rawLength);
      const shown = displayText ?? rawText;
      const sentence = {
        rawText,
        displayText: shown,
        paragraphIdx,
        rawStart,
        displayStart,
        displayToRaw:
          mapStart === undefined ? identityMap(shown.length) : maps.subarray(mapStart, mapStart + shown.length),
        isChapterHeading,
      };
      rawStart += rawLength;
      displayStart += shown.length;
      return sentence;
    });
}
