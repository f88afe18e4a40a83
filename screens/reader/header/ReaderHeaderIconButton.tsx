import { iconUrlFor } from "#design/icons.ts";
import { RoundIconButton } from "#design/RoundIconButton.tsx";
import { useCompact } from "#design/sizeClass.ts";

interface ReaderHeaderIconButtonProps {
  icon: string;
  title: string;
  testId: string;
  active?: boolean;
  onClick: () => void;
}

export function ReaderHeaderIconButton({ icon, title, ...button }: ReaderHeaderIconButtonProps) {
  return (
    <RoundIconButton
      iconUrl={iconUrlFor(icon)}
      size={useCompact() ? "touch" : "tap"}
      ariaLabel={title}
      title={title}
      {...button}
    />
  );
}
