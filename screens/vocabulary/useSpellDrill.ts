import { useState } from "react";
import { checkDrillAnswer, NOTHING_SPELLED, typeDrillAnswer } from "#core/study/review/spellDrill.ts";

export type VerbSpellMode = "infinitive" | "conjugation";

export type SpellDrillControl = ReturnType<typeof useSpellDrill>;

/** The drills of a page of words: on or off for each part of speech. */
export function useSpellDrill() {
  const [spelling, setSpelling] = useState<ReadonlySet<string>>(new Set());
  const [verbMode, setVerbMode] = useState<VerbSpellMode>("infinitive");
  const [answers, setAnswers] = useState(NOTHING_SPELLED);
  return {
    spelling,
    verbMode,
    setVerbMode,
    answers,
    togglePos(pos: string) {
      const next = new Set(spelling);
      if (!next.delete(pos)) next.add(pos);
      setSpelling(next);
      setAnswers(NOTHING_SPELLED);
    },
    type: (key: string, text: string) => setAnswers((drill) => typeDrillAnswer(drill, key, text)),
    check: (key: string, expected: string, article?: string | null) =>
      setAnswers((drill) => checkDrillAnswer(drill, key, expected, article)),
  };
}
