import { isSameWord } from "#core/base/language/words.ts";
import { stripLeadingArticle } from "../words/articles.ts";

/** What has been typed in a spelling drill, by the key of each question. */
export interface SpellDrill {
  typed: Readonly<Record<string, string>>;
  correct: ReadonlySet<string>;
  /** The questions that were answered wrongly at least once. */
  wrong: ReadonlySet<string>;
}

export const NOTHING_SPELLED: SpellDrill = { typed: {}, correct: new Set(), wrong: new Set() };

export function typeDrillAnswer(drill: SpellDrill, key: string, text: string): SpellDrill {
  return { ...drill, typed: { ...drill.typed, [key]: text } };
}

/** A noun's `article` stands beside the question: it may be typed or left out. */
export function checkDrillAnswer(
  drill: SpellDrill,
  key: string,
  expected: string,
  article?: string | null,
): SpellDrill {
  const alone = (word: string) => stripLeadingArticle(word, article);
  const isCorrect = isSameWord(alone(drill.typed[key] ?? ""), alone(expected));
  const withKey = (keys: ReadonlySet<string>) => new Set([...keys, key]);
  return {
    ...typeDrillAnswer(drill, key, ""),
    ...(isCorrect ? { correct: withKey(drill.correct) } : { wrong: withKey(drill.wrong) }),
  };
}

/** "T····": how many letters there are, and the first. */
export function maskWord(text: string): string {
  const [first = "", ...rest] = text;
  return first + "·".repeat(Math.max(1, rest.length));
}
