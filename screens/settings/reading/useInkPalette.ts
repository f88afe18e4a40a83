/*
 * Connects the ink palette in the preferences store to the field that edits it. The store owns the
 * colours, while the hook keeps only the chosen index and moves it when a colour is added or
 * removed.
 */
import { useState } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { INK_PALETTE_MAX } from "#core/reader/preferences/readingPreferences.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { ClassifiedParagraph } from "#core/text/paragraphs/classifiedParagraphs.ts";
import type { InkPaletteFieldProps } from "#design/ink/InkPaletteField.tsx";

export function useInkPalette(): InkPaletteFieldProps {
  const t = useT();
  const { prefs, editPaletteColor, addPaletteColor, removePaletteColor } = useReadingPrefsStore();
  const longWord = useReaderStore((state) => firstLongWordOnPage(state.classifiedParagraphs));
  const [chosen, setChosen] = useState(0);
  const colors = prefs.ink.palette;
  // Keeps the index inside a palette that has become shorter: with 2 as the choice and two colours
  // left, 1 is selected. The palette must hold at least one colour, which is why canRemove is
  // false for the last.
  const selected = Math.min(chosen, colors.length - 1);
  return {
    colors,
    selected,
    current: colors[selected]!,
    canAdd: colors.length < INK_PALETTE_MAX,
    canRemove: colors.length > 1,
    labels: {
      label: t("reader.ink.palette"),
      hint: t("reader.ink.paletteHint", { count: colors.length, max: INK_PALETTE_MAX }),
      add: t("reader.ink.paletteAdd"),
      remove: t("reader.ink.paletteRemove"),
    },
    sample: longWord ?? t("reader.ink.sample"),
    onSelect: setChosen,
    onEdit: (color) => editPaletteColor(selected, color),
    onAdd() {
      // The length before adding is the index of a colour added at the end: with three colours,
      // the new one is 3. If none was added, the selection stays.
      if (addPaletteColor()) setChosen(colors.length);
    },
    onRemove() {
      removePaletteColor(selected);
      // Selects the colour before the removed one; after removing the first, index 0 stays
      // selected.
      setChosen(Math.max(0, selected - 1));
    },
  };
}

/** A word of the book that was read last, to see an ink on. */
function firstLongWordOnPage(paragraphs: readonly ClassifiedParagraph[]): string | undefined {
  // Takes the first unbroken run of six or more letters, in any script, outside headings. If there
  // is none, the caller shows a translated sample.
  return paragraphs
    .filter(({ type }) => type !== "heading")
    .map(({ drawn }) => /\p{L}{6,}/u.exec(drawn)?.[0])
    .find(Boolean);
}
