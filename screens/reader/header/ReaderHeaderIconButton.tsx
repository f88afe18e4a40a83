import type { MouseEventHandler } from "react";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { RoundIconButton } from "#design/foundations/RoundIconButton.tsx";
import { useCompact } from "#design/foundations/sizeClass.ts";

interface ReaderHeaderIconButtonProps {
  icon: string;
  title: string;
  testId: string;
  active?: boolean;
  busy?: boolean;
  turns?: boolean;
  onClick: MouseEventHandler;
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
