export interface WordCue {
  text: string;
  /** Seconds from the start of the paragraph's audio. */
  tStart: number;
  tEnd: number;
}

const WINDOW_SECONDS = 0.02;
/** A window whose root mean square reaches this is speech, not silence. */
const SILENCE_THRESHOLD = 0.012 * 32768;

/**
 * When each word of a paragraph is spoken. The engine doesn't tell, so the time in which something is heard is shared
 * out among the words by their length.
 */
export function buildWordCues(tokens: readonly string[], pcm: Uint8Array, sampleRate: number): WordCue[] {
  const { winSec, voiced } = voicedFlags(pcm, sampleRate);
  const firstVoiced = voiced.indexOf(true);
  const lastVoiced = voiced.lastIndexOf(true);
  // Sound in only one window doesn't tell where the words are.
  if (firstVoiced === lastVoiced) return evenCues(tokens, pcm.byteLength / 2 / sampleRate);

  const weights = tokens.map(wordWeight);
  const totalWeight = weights.reduce((sum, weight) => sum + weight, 0);
  const totalVoiced = voiced.filter(Boolean).length;
  const end = (lastVoiced + 1) * winSec;
  const starts: number[] = [];
  let weightBefore = 0;
  let seen = 0;
  for (let window = firstVoiced; window <= lastVoiced && starts.length < tokens.length; window += 1) {
    while (starts.length < tokens.length && (weightBefore / totalWeight) * totalVoiced <= seen) {
      weightBefore += weights[starts.length] ?? 0;
      starts.push(window * winSec);
    }
    if (voiced[window]) seen += 1;
  }
  return tokens.map((text, index) => ({ text, tStart: starts[index] ?? end, tEnd: starts[index + 1] ?? end }));
}

/** Whether something is heard in each window of the audio; `winSec` is a window's length. */
export function voicedFlags(pcm: Uint8Array, sampleRate: number): { winSec: number; voiced: boolean[] } {
  const samples = new DataView(pcm.buffer, pcm.byteOffset, pcm.byteLength);
  const count = Math.floor(pcm.byteLength / 2);
  const windowSamples = Math.max(1, Math.floor(sampleRate * WINDOW_SECONDS));
  const voiced: boolean[] = [];
  for (let start = 0; start + windowSamples <= count; start += windowSamples) {
    let squares = 0;
    for (let index = start; index < start + windowSamples; index += 1)
      squares += samples.getInt16(index * 2, true) ** 2;
    voiced.push(Math.sqrt(squares / windowSamples) >= SILENCE_THRESHOLD);
  }
  return { winSec: windowSamples / sampleRate, voiced };
}

function evenCues(tokens: readonly string[], duration: number): WordCue[] {
  const each = duration / tokens.length;
  return tokens.map((text, index) => ({ text, tStart: index * each, tEnd: (index + 1) * each }));
}

function wordWeight(token: string): number {
  const spoken = token.match(/[\p{L}\p{N}]/gu) ?? [];
  return spoken.join("").length + 1;
}
