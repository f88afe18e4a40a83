import { type Translate, useT } from "#core/base/locale/translate.ts";
import { useParagraphFixStore } from "#core/reader/fix/useParagraphFixStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { applyCleanupRule, countKnownWords, countRuleMatches, QUICK_FIXES } from "#core/text/overrides/cleanupRules.ts";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { ParagraphFixPanel } from "#design/reader/ParagraphFixEditor.tsx";

/** Stands in the place of the paragraph that is being corrected. */
export function ParagraphFixCard() {
  const t = useT();
  const text = useParagraphFixStore(({ fix }) => fix?.text ?? "");
  const markedWords = useReaderStore((state) => state.markedWordsMap);
  const { setText, revert, close, leave, save } = useParagraphFixStore.getState();
  const knownWords = countKnownWords(text, markedWords);
  return (
    <div ref={focusText} className="u-contents">
      <ParagraphFixPanel
        title={t("reader.fixTitle")}
        diff={t("reader.fixChars", { count: text.length })}
        text={text}
        onTextChange={setText}
        quickFixes={QUICK_FIXES.map(({ kind, labelKey }) => ({
          label: t(labelKey),
          count: countRuleMatches(text, kind),
          quiet: kind === "undo",
          go: () => (kind === "undo" ? revert() : setText(applyCleanupRule(text, kind))),
          testId: `quick-fix-${kind}`,
        }))}
        footnote={footnoteText(knownWords, t)}
        cancelLabel={t("common.cancel")}
        saveLabel={t("reader.fixSave")}
        closeIconUrl={iconUrlFor("x")}
        onClose={close}
        onEscape={leave}
        onSave={() => void save()}
      />
    </div>
  );
}

/** Selects the mistake in the text, and scrolls until the whole card is seen: it is higher than the paragraph was. */
function focusText(card: HTMLElement | null): void {
  const text = card?.querySelector("textarea");
  const { start = 0, end = 0 } = useParagraphFixStore.getState().fix?.selected ?? {};
  // The browser scrolls a text to its cursor, but not to what is selected.
  text?.setSelectionRange(start, start);
  text?.focus();
  text?.setSelectionRange(start, end);
  card?.firstElementChild?.scrollIntoView({ block: "nearest" });
}

function footnoteText(knownWords: number, t: Translate): string | undefined {
  if (knownWords === 0) return undefined;
  return knownWords === 1 ? t("reader.fixNoteOne") : t("reader.fixNote", { count: knownWords });
}
