import { Slot, Slottable } from "@radix-ui/react-slot";
import type { ComponentPropsWithRef } from "react";
import { cssUrl, cssVars, flagAttr, mergeClassNames } from "./markup.ts";
import { usePaper } from "./PaperContext.ts";

export type ButtonVariant =
  "primary" | "ink" | "outline" | "dashed" | "text" | "glyph" | "icon" | "row-action" | "speak" | "ghost";
export type ButtonSize = "md" | "sm" | "xs" | "inline" | "bare" | "touch" | "lg" | "ink" | "icon-36";

export interface ButtonProps extends ComponentPropsWithRef<"button"> {
  variant?: ButtonVariant;
  size?: ButtonSize;
  tone?: string;
  /** Takes the full width. */
  block?: boolean;
  /** Draws the icon as a small glyph before the label. */
  glyph?: boolean;
  /** Pushes the button to the end of its row. */
  push?: boolean;
  iconUrl?: string;
  /** Render the single child, a link for example, in place of a button. */
  asChild?: boolean;
  busy?: boolean;
}

export function Button({
  className,
  variant,
  size,
  tone,
  block,
  glyph,
  push,
  iconUrl,
  asChild,
  busy,
  style,
  onClick,
  children,
  ...rest
}: ButtonProps) {
  const Element = asChild ? Slot : "button";
  return (
    <div className="u-contents" data-testid="button">
      <Element
        type={asChild ? undefined : "button"}
        className={mergeClassNames("btn corvane-ia", className)}
        data-variant={variant}
        data-size={size}
        data-tone={tone}
        data-block={flagAttr(block)}
        data-glyph={flagAttr(glyph)}
        data-push={flagAttr(push)}
        data-paper={usePaper()}
        aria-busy={busy || undefined}
        style={cssVars({ "--btn-icon": cssUrl(iconUrl) }, style)}
        onClick={busy ? undefined : onClick}
        {...rest}
      >
        {glyph && <span className="btn-glyph" aria-hidden="true" />}
        <Slottable>{children}</Slottable>
      </Element>
    </div>
  );
}
