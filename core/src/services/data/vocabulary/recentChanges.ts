interface WordChange {
  id: string;
  isNew: boolean;
}

/** The words changed on this computer, in order: a list that was asked for earlier may not show the changes. */
const changes: WordChange[] = [];

export function noteWordChange(id: string, isNew = false): void {
  changes.push({ id, isNew });
}

/** Starts watching. The returned function gives all words that were changed since. */
export function watchWordChanges(): () => readonly WordChange[] {
  const start = changes.length;
  return () => changes.slice(start);
}
