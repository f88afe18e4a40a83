import { useLayoutEffect, useRef } from "react";
import { flushSync } from "react-dom";
import { useDesktopT } from "#core/base/locale/translate.ts";
import { mergeClassNames } from "#design/foundations/markup.ts";
import { announce } from "#design/interaction/announce.ts";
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
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    const input = field.current;
    // A right answer takes its field away: the next one is gone on with.
    return () => {
      if (input && input === document.activeElement) fieldAfter(input)?.focus();
    };
  }, []);
  const t = useDesktopT();
  const check = (input: HTMLInputElement) => {
    flushSync(() => drill.check(questionKey, expected, article));
    announce(t(input.isConnected ? "said.wrong" : "said.right"));
  };
  const typed = drill.answers.typed[questionKey] ?? "";
  return (
    <input
      ref={field}
      data-testid={testId}
      className={mergeClassNames("verb-input", className)}
      placeholder="..."
      aria-label={label}
      autoComplete="off"
      spellCheck={false}
      value={typed}
      onChange={(event) => drill.type(questionKey, event.target.value)}
      onKeyDown={(event) => {
        const isEntered = event.key === "Enter" && !event.nativeEvent.isComposing;
        // An Enter too many after the last answer isn't a wrong one here.
        if (isEntered && typed !== "") check(event.currentTarget);
      }}
    />
  );
}

const fieldsIn = (part: Element | null) => [...(part?.querySelectorAll<HTMLInputElement>(".verb-input") ?? [])];

export function focusFirstField(part: Element | null): void {
  fieldsIn(part)[0]?.focus();
}

/** The next field of the same part of speech, or the first after the last. */
function fieldAfter(input: HTMLInputElement): HTMLInputElement | undefined {
  const fields = fieldsIn(input.closest("section"));
  const at = fields.indexOf(input);
  return [...fields.slice(at + 1), ...fields.slice(0, at)][0];
}
