import { platform } from "#core/base/registry/platform.ts";
import { coverColorFromText } from "./coverColorFromText.ts";

/** What a book's card tells about its text: a shelf of long books must not move their texts. */
interface TextFacts {
  length: number;
  coverColor: string | null;
}

const STORAGE_KEY = "corvane-text-facts";

let factsByHash: Map<string, TextFacts> | undefined;

export function findTextFacts(hash: string): TextFacts | undefined {
  factsByHash ??= readStored();
  return factsByHash.get(hash);
}

export function noteText(hash: string, text: string): void {
  factsByHash ??= readStored();
  factsByHash.set(hash, { length: text.length, coverColor: coverColorFromText(text) });
  try {
    platform.storage.set(STORAGE_KEY, JSON.stringify([...factsByHash]));
  } catch {
    // The storage is full: the next start reads the text again.
  }
}

function readStored(): Map<string, TextFacts> {
  try {
    return new Map(JSON.parse(platform.storage.get(STORAGE_KEY) ?? "[]"));
  } catch {
    return new Map();
  }
}
