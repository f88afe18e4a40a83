import { useT } from "#core/base/locale/translate.ts";
import { useReaderDialogs } from "../dialogs/useReaderDialogs.ts";
import { PassageButton } from "../selection/PassageButton.tsx";
import type { SelectionButtonProps } from "../selection/selectionButtons.ts";

export function NoteButton({ passage: { text, box, rawRange } }: SelectionButtonProps) {
  const t = useT();
  const position = { x: box.x + box.w / 2, y: box.y + box.h / 2 };
  return (
    <PassageButton
      testId="note-btn"
      tone="plain"
      divided
      icon="sticky-note"
      label={t("selection.note")}
      run={() => useReaderDialogs.getState().open("note", { text, position, rawRange })}
    />
  );
}
