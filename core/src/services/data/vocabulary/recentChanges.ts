interface WordChange {
  id: string;
  isNew: boolean;
}

/** What was done to words on this computer, in order: a list that was asked for before may know nothing of it. */
const changes: WordChange[] = [];

export function noteWordChange(id: string, isNew = false): void {
  changes.push({ id, isNew });
}

/** Gives what has been changed from now on, whenever it is asked. */
export function watchWordChanges(): () => readonly WordChange[] {
  const start = changes.length;
  return () => changes.slice(start);
}
