import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import { platform } from "#core/base/registry/platform.ts";

const KEY = "corvane-meanings";

/**
 * The time since which words are marked with meanings in this language; empty when they always were. The entries
 * themselves don't tell the language of their meanings.
 */
export function meaningsSince(language: string): string {
  const stored = readStored();
  if (stored.language === language) return String(stored.since);
  const since = stored.language ? new Date().toISOString() : "";
  platform.storage.set(KEY, JSON.stringify({ language, since }));
  return since;
}

function readStored(): Record<string, unknown> {
  try {
    return fieldsOf(JSON.parse(platform.storage.get(KEY) ?? "{}"));
  } catch {
    return {};
  }
}
