import type { WordIndex } from "./wordIndex.ts";

/** A piece of a stored index. The pieces of a section follow one another. */
export interface IndexPart {
  section: string;
  data: Uint8Array<ArrayBuffer>;
}

/** The page takes a message, or a row of the database, in one go. */
const PART_BYTES = 250_000;
/** In no word. */
const SEPARATOR = "\n";
const DIGIT_BITS = 6;
const DIGITS = 1 << DIGIT_BITS;
/** Of a number of 32 bits. */
const MOST_DIGITS = 6;

export function* partsOf({ terms, words, sentenceEnds }: WordIndex): Generator<IndexPart, undefined> {
  const lengths = sentenceEnds.map((end, at) => end - (sentenceEnds[at - 1] ?? 0));
  yield* cut("terms", new TextEncoder().encode(terms.join(SEPARATOR)));
  yield* cut("words", written(words));
  yield* cut("sentences", written(lengths));
}

/** Throws when something is missing. */
export function indexOf(parts: readonly IndexPart[], sentenceCount: number): WordIndex {
  const dataOf = (wanted: string) => joined(parts.filter(({ section }) => section === wanted).map(({ data }) => data));
  const terms = new TextDecoder().decode(dataOf("terms")).split(SEPARATOR);
  const words = read(dataOf("words"));
  let end = 0;
  const sentenceEnds = read(dataOf("sentences")).map((length) => (end += length));
  const isWhole =
    sentenceEnds.length === sentenceCount && end === words.length && words.every((at) => at < terms.length);
  if (!isWhole) throw new Error("[searchIndex] the stored index is damaged");
  return { terms, words, sentenceEnds };
}

function* cut(section: string, data: Uint8Array): Generator<IndexPart> {
  for (let start = 0; start < data.length; start += PART_BYTES) {
    yield { section, data: data.slice(start, start + PART_BYTES) };
  }
}

function joined(parts: readonly Uint8Array[]): Uint8Array {
  const all = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let filled = 0;
  for (const part of parts) {
    all.set(part, filled);
    filled += part.length;
  }
  return all;
}

/** Small numbers take one byte. All bytes are plain text, which is what the database keeps. */
function written(numbers: Uint32Array): Uint8Array {
  const bytes = new Uint8Array(numbers.length * MOST_DIGITS);
  let end = 0;
  for (const number of numbers) {
    let rest = number;
    for (; rest >= DIGITS; rest >>>= DIGIT_BITS) {
      bytes[end] = (rest % DIGITS) + DIGITS;
      end += 1;
    }
    bytes[end] = rest;
    end += 1;
  }
  return bytes.subarray(0, end);
}

function read(bytes: Uint8Array): Uint32Array {
  const numbers = new Uint32Array(bytes.length);
  let [end, number, shift] = [0, 0, 0];
  for (const byte of bytes) {
    number |= (byte % DIGITS) << shift;
    shift += DIGIT_BITS;
    if (byte >= DIGITS) continue;
    numbers[end] = number;
    end += 1;
    number = 0;
    shift = 0;
  }
  return numbers.slice(0, end);
}
