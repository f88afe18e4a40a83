import { useT } from "#core/base/locale/translate.ts";
import { tellIfUnsaved } from "#core/reader/ink/tellIfUnsaved.ts";
import { useInkStore } from "#core/reader/ink/useInkStore.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { setInteractionMode, useInteractionMode } from "#core/reader/useInteractionModeStore.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { InkBar, InkUndoToast } from "#design/ink/InkBar.tsx";
import { ReaderHeaderIconButton } from "../header/ReaderHeaderIconButton.tsx";

/** Takes up the pen and puts it away. */
export function InkPenButton() {
  const t = useT();
  const isInk = useInteractionMode() === "ink";
  const tool = useReadingPrefsStore((state) => state.prefs.ink.tool);
  return (
    <ReaderHeaderIconButton
      icon={tool === "highlighter" ? "highlighter" : "pen-line"}
      title={t("reader.ink.pen")}
      testId="ink-pen-btn"
      active={isInk}
      onClick={() => setInteractionMode(isInk ? "reading" : "ink", "penKey")}
    />
  );
}

export function InkBarMount() {
  const t = useT();
  const isInk = useInteractionMode() === "ink";
  const { tool, palette, ...colors } = useReadingPrefsStore((state) => state.prefs.ink);
  const isPadOpen = useInkStore((state) => state.padId !== null);
  const compact = useCompact();
  // On the compact layout, these tools and an open pad would both stand at the foot of the window.
  if (!isInk || (compact && isPadOpen)) return null;
  const { setInkTool, setInkColor } = useReadingPrefsStore.getState();
  return (
    <InkBar
      tool={tool}
      colors={palette}
      value={colors[tool]}
      labels={{
        pen: t("reader.ink.pen"),
        highlighter: t("reader.ink.highlighter"),
        done: t("reader.ink.backToReading"),
      }}
      onTool={setInkTool}
      onColor={setInkColor}
      onDone={() => setInteractionMode("reading", "inkBar")}
    />
  );
}

export function InkUndoMount() {
  const t = useT();
  const isOffered = useInkStore((state) => state.deleted !== null);
  return (
    isOffered && (
      <InkUndoToast
        labels={{ deleted: t("reader.ink.deleted"), undo: t("reader.ink.undo") }}
        onUndo={() => void tellIfUnsaved(useInkStore.getState().undoDelete())}
      />
    )
  );
}
