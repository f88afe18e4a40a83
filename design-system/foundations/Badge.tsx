/*
 * Draws a small span marked with the surrounding paper. Attributes of the caller come last and
 * replace those set here, except className, which is merged.
 */
import type { ComponentProps } from "react";
import { mergeClassNames } from "./markup.ts";
import { usePaper } from "./PaperContext.ts";

export interface BadgeProps extends ComponentProps<"span"> {
  variant?: "default" | "solid";
  tone?: "full" | "partial";
}

export function Badge({ className, variant = "default", tone, ...rest }: BadgeProps) {
  return (
    <span
      data-testid="badge"
      className={mergeClassNames("corvane-badge", className)}
      data-variant={variant}
      data-tone={tone}
      data-paper={usePaper()}
      {...rest}
    />
  );
}
