interface WordChange {
  id: string;
  isNew: boolean;
}

/** What was done to words on this computer, in order: a list that was asked for before may know nothing of it. */
const changes: WordChange[] = [];

export function noteWordChange(id: string, isNew = false): void {
  changes.push({ id, isNew });
}

/** The present moment, for `changesSince`. */
export function countChanges(): number {
  return changes.length;
}

export function changesSince(count: number): readonly WordChange[] {
  return changes.slice(count);
}
