import { useT } from "#core/base/locale/translate.ts";
import { Button } from "#design/foundations/Button.tsx";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { flagAttr } from "#design/foundations/markup.ts";

export function DeleteWordButton({ armed, onPress }: { armed: boolean; onPress: () => void }) {
  const t = useT();
  const label = t(armed ? "vocab.confirmDelete" : "vocab.delete");
  return (
    <Button
      variant="row-action"
      iconUrl={iconUrlFor("trash-2")}
      data-testid="vocab-delete-btn"
      data-confirming={flagAttr(armed)}
      title={label}
      aria-label={label}
      onClick={(event) => {
        event.stopPropagation();
        onPress();
      }}
    />
  );
}
