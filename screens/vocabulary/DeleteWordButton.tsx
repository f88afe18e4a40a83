import { useT } from "#core/base/locale/translate.ts";
import { actionLabel } from "#design/foundations/actionLabel.ts";
import { Button } from "#design/foundations/Button.tsx";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { flagAttr } from "#design/foundations/markup.ts";

interface DeleteWordButtonProps {
  word: string;
  armed: boolean;
  onPress: () => void;
}

export function DeleteWordButton({ word, armed, onPress }: DeleteWordButtonProps) {
  const t = useT();
  const label = t(armed ? "vocab.confirmDelete" : "vocab.delete");
  return (
    <Button
      variant="row-action"
      iconUrl={iconUrlFor("trash-2")}
      data-testid="vocab-delete-btn"
      data-confirming={flagAttr(armed)}
      title={label}
      aria-label={actionLabel(label, word)}
      onClick={(event) => {
        event.stopPropagation();
        onPress();
      }}
    />
  );
}
