import { useState } from "react";

export interface FieldDraft {
  value: string;
  onChange: (typed: string) => void;
  /** Saves what was typed. To be called when the field is left. */
  onCommit: () => Promise<void>;
}

/** What is being typed into a field. Until something is, and once it is saved, the field follows the stored text. */
export function useFieldDraft(stored: string, save: (typed: string) => Promise<boolean>): FieldDraft {
  const [draft, setDraft] = useState<string | null>(null);
  return {
    value: draft ?? stored,
    onChange: setDraft,
    async onCommit() {
      if (draft === null) return;
      const isDone = draft.trim() === stored || (await save(draft.trim()));
      if (isDone) setDraft((current) => (current === draft ? null : current));
    },
  };
}
