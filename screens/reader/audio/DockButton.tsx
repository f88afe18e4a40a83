import type { ButtonHTMLAttributes } from "react";
import { mergeClassNames } from "#design/foundations/markup.ts";

interface DockButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  "data-testid"?: string;
  "data-playing"?: boolean;
  "data-on"?: boolean;
  "data-open"?: boolean;
}

export function DockButton({ className, ...button }: DockButtonProps) {
  return <button type="button" className={mergeClassNames(className, "corvane-ia")} {...button} />;
}
