import type { Note } from "#core/data/backend/records/notes.ts";

export interface NotesOfDay {
  key: string;
  heading: string;
  notes: Note[];
}

/** Groups notes by the day on which they were written, in the reader's time zone. The one changed last comes first. */
export function groupNotesByDay(notes: readonly Note[], locale: string): NotesOfDay[] {
  const dates = new Intl.DateTimeFormat(locale, { year: "numeric", month: "long", day: "numeric" });
  const days = Map.groupBy(notes, ({ createdAt }) => new Date(createdAt).toDateString());
  return [...days]
    .toSorted(([one], [other]) => Date.parse(other) - Date.parse(one))
    .map(([key, ofDay]) => ({
      key,
      heading: dates.format(new Date(key)),
      notes: ofDay.toSorted((one, other) => lastChange(other) - lastChange(one)),
    }));
}

function lastChange({ updatedAt, createdAt }: Note): number {
  return Date.parse(updatedAt || createdAt);
}
