import type { BookDetail } from "#core/data/backend/records/books.ts";

type Edition = Pick<BookDetail["book"], "publisher" | "publishedYear" | "subjects">;

const PUBLISHERS = ["Regen & Söhne", "Harbour Press", "Éditions du Pont", "Casa Lume"];
const SUBJECTS = ["Novel", "Short stories", "Travel", "Family", "The sea", "Winter"];
const NEWEST_YEAR = 2020;

/** Makes up an edition for an ISBN, always the same one, since there is no register of books on this computer. */
export function findEdition(isbn: string | null | undefined): Edition {
  if (!isbn) return { publisher: null, publishedYear: null, subjects: null };
  const number = [...isbn].reduce((sum, character, at) => sum + character.charCodeAt(0) * (at + 1), 0);
  return {
    publisher: PUBLISHERS[number % PUBLISHERS.length]!,
    publishedYear: NEWEST_YEAR - (number % 100),
    subjects: [0, 1].map((at) => SUBJECTS[(number + at) % SUBJECTS.length]!),
  };
}
