import { platform } from "#core/base/registry/platform.ts";

/** What a book's card tells about its text. Kept apart, since reading long texts for each shelf would take too long. */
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

export function noteTextFacts(hash: string, facts: TextFacts): void {
  factsByHash ??= readStored();
  factsByHash.set(hash, facts);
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
