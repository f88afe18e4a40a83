import { platform } from "#core/base/registry/platform.ts";
import { onBookRemoved } from "./onBookRemoved.ts";

const STORAGE_KEY = "corvane-last-read";

/** When the books of this computer were last opened, by id. Their database rows have no column for it. */
export function readLastReadTimes(): Record<string, string> {
  return JSON.parse(platform.storage.get(STORAGE_KEY) ?? "{}");
}

export function noteLastRead(bookId: string): void {
  keep({ ...readLastReadTimes(), [bookId]: new Date().toISOString() });
}

onBookRemoved(async (bookId) => {
  const { [bookId]: removed, ...others } = readLastReadTimes();
  if (removed) keep(others);
});

function keep(times: Record<string, string>): void {
  platform.storage.set(STORAGE_KEY, JSON.stringify(times));
}
