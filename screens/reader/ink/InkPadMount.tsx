import { useLayoutEffect, useState } from "react";
import { useT } from "#core/base/locale/translate.ts";
import type { InkMark } from "#core/data/backend/records/ink.ts";
import { markQuoteText } from "#core/reader/ink/inkRange.ts";
import { decodeStroke, INK_PAD_ORIGIN, strokeSetOf } from "#core/reader/ink/strokes.ts";
import { tellIfUnsaved } from "#core/reader/ink/tellIfUnsaved.ts";
import { useInkStore } from "#core/reader/ink/useInkStore.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { useRecallStore } from "#core/reader/recall/useRecallStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";
import type { Rect } from "#core/text/pages/pageGeometry.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { InkPad } from "#design/ink/InkPad.tsx";
import { useEscapeKey } from "#design/interaction/useEscapeKey.ts";
import { useLatest } from "#design/interaction/useLatest.ts";
import { useAnchoredPlacement } from "../page/useAnchoredPlacement.ts";
import { useSheetStrokes } from "./useSheetStrokes.ts";

/** The handwritten note of a mark, while it is open. */
export function InkPadMount() {
  const mark = useInkStore(({ marks, padId }) => (padId ? marks.find(({ id }) => id === padId) : undefined));
  const anchor = useInkStore((state) => state.padAnchor);
  return mark && anchor && <PlacedPad key={mark.id} mark={mark} anchor={anchor} />;
}

function PlacedPad({ mark, anchor }: { mark: InkMark; anchor: Rect }) {
  const t = useT();
  const ref = useAnchoredPlacement("inkPad", anchor);
  const page = useReaderStore((state) => state.currentPage);
  // The rest of the mark's sentence may hold words that are covered.
  const isCovering = useRecallStore(({ bookId, checking }) => bookId === mark.bookId && !checking);
  const pen = useReadingPrefsStore((state) => state.prefs.ink.pen);
  const { written, clear, ...sheet } = useSheetStrokes(() => {
    const pad = useInkStore.getState().unsavedPad ?? mark.pad;
    return pad?.strokes.map((stroke) => decodeStroke(stroke, INK_PAD_ORIGIN)) ?? [];
  });
  const { savePad, closePad } = useInkStore.getState();
  const save = () => savePad(mark.id, written.length > 0 ? strokeSetOf(written, INK_PAD_ORIGIN) : null);
  const [before] = useState(written);
  /** Saves what was written when the pad is left by Escape, for another mark's pad or with the book. */
  const leave = useLatest(() => {
    const { padId } = useInkStore.getState();
    if (padId !== null && written !== before) void tellIfUnsaved(save());
    else if (padId === mark.id) closePad();
  });
  useEscapeKey(() => leave.current());
  useLayoutEffect(() => {
    const stop = onPersonLeaves({ keep: () => leave.current() });
    return () => {
      stop();
      leave.current();
    };
  }, [leave]);
  return (
    <div ref={ref} className="el-ink-pad-mount">
      <InkPad
        quote={isCovering ? mark.exact : markQuoteText(mark, page)}
        ink={pen}
        compact={useCompact()}
        labels={{ clear: t("reader.ink.clear"), cancel: t("common.cancel"), done: t("reader.ink.done") }}
        onClear={clear}
        onCancel={closePad}
        onDone={() => void tellIfUnsaved(save())}
        {...sheet}
      />
    </div>
  );
}
