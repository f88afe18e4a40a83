import { mergeClassNames } from "#design/foundations/markup.ts";
import type { SpellDrillControl } from "./useSpellDrill.ts";

interface DrillInputProps {
  questionKey: string;
  expected: string;
  /** A noun's article, where it stands beside the field. */
  article?: string | null;
  drill: SpellDrillControl;
  /** Says what is to be typed. */
  label: string;
  testId?: string;
  className?: string;
}

export function DrillInput({ questionKey, expected, article, drill, label, testId, className }: DrillInputProps) {
  return (
    <input
      data-testid={testId}
      className={mergeClassNames("verb-input", className)}
      placeholder="..."
      aria-label={label}
      autoComplete="off"
      spellCheck={false}
      value={drill.answers.typed[questionKey] ?? ""}
      onChange={(event) => drill.type(questionKey, event.target.value)}
      onKeyDown={(event) => {
        if (event.key === "Enter" && !event.nativeEvent.isComposing) drill.check(questionKey, expected, article);
      }}
    />
  );
}
