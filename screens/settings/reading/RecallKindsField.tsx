/*
 * Draws a row for each recall kind, checked if the scope's list includes it, and hands toggles
 * straight to the scope's setter. Whether the scope is a book or all books changes only the hint.
 */
import { useT } from "#core/base/locale/translate.ts";
import type { RecallKind } from "#core/data/backend/records/preferences.ts";
import { RECALL_KINDS } from "#core/reader/preferences/readingPreferences.ts";
import { RecallField } from "#design/ink/RecallField.tsx";
import type { MainKey } from "#locales/catalogs.ts";
import type { DisplayScope } from "./displayScopes.ts";

/**
 * As a Record over RecallKind, this fails to compile when a kind is added without a label.
 */
const LABELS: Record<RecallKind, MainKey> = {
  circle: "reader.recall.kindCircle",
  underline: "reader.recall.kindUnderline",
  highlight: "reader.recall.kindHighlight",
  vocab: "reader.recall.kindVocab",
};

/**
 * The scope's kind is renamed here because kind means the recall kind in the rows below.
 */
export function RecallKindsField({ scope: { kind: scope, recallKinds, change } }: { scope: DisplayScope }) {
  const t = useT();
  return (
    <RecallField
      label={t("reader.recall.covers")}
      hint={t(scope === "book" ? "reader.recall.hintBook" : "reader.recall.hint")}
      rows={RECALL_KINDS.map((kind) => ({ kind, label: t(LABELS[kind]), checked: recallKinds.includes(kind) }))}
      onToggle={change.toggleRecallKind}
    />
  );
}
