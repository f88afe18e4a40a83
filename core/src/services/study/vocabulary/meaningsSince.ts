import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import { platform } from "#core/base/registry/platform.ts";

const KEY = "corvane-meanings";

/**
 * The time from which on words were marked with meanings in this language; empty for always. An entry doesn't say in
 * which one its meaning is.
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
