/** What the program can write, and what of it can be changed: to one of these values, or to any number. */
export const FIELDS = {
  bookmark: {},
  note: { text: [], title: [], color: ["yellow", "green", "blue", "pink"] },
  ink: { color: ["#c0392b", "#2980b9", "#27ae60"], pad: [], start: [] },
  chapter: { title: [], level: ["1", "2", "3"] },
  word: { start: [], forms: [] },
  place: { start: [] },
  settings: { fontSize: [], texture: [] },
  preferences: { fontSize: [], texture: [] },
  book: { title: [] },
} satisfies Record<string, Record<string, string[]>>;

export type Kind = keyof typeof FIELDS;
export type Values = Record<string, string>;

/** Stands between the texts that two computers have written into one field. */
export const BOTH = " + ";

/** A record as one side shows it. Its name finds it again, whatever id it has by then. */
export interface Row {
  kind: Kind;
  bookId: string;
  id: string;
  name: string;
  values: Values;
  /** How often a word was reviewed. */
  grades: number;
}
