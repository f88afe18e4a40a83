/** What the main process asks the synthesis process for. */
export interface SynthRequest {
  id: number;
  text: string;
  voiceDir: string;
  espeakDir: string;
}

export interface Speech {
  /** The sound: mono, signed 16-bit little-endian. */
  pcm: Uint8Array;
  /** Samples a second. */
  sampleRate: number;
}

export type SynthReply = ({ id: number } & Speech) | { id: number; error: string };

/** What was thrown, in words. The engine also throws bare objects and numbers. */
export function describeError(thrown: unknown): string {
  if (thrown instanceof Error) return thrown.stack || `${thrown.name}: ${thrown.message}`;
  if (typeof thrown !== "object" || thrown === null) return String(thrown);
  return ownProperties(thrown) ?? Object.prototype.toString.call(thrown);
}

function ownProperties(thrown: object): string | undefined {
  try {
    const names = Object.getOwnPropertyNames(thrown);
    const text = JSON.stringify(Object.fromEntries(names.map((name) => [name, Reflect.get(thrown, name)])));
    return text === "{}" ? undefined : text;
  } catch {
    // A cycle: no text can show it.
    return undefined;
  }
}
