/*
 * Wraps content in a Radix scroll area with a vertical bar. Further props, style among them, go to
 * the root and not to the viewport that scrolls.
 */
import * as Primitive from "@radix-ui/react-scroll-area";
import type { ComponentProps } from "react";
import { mergeClassNames } from "./markup.ts";

export interface ScrollAreaProps extends ComponentProps<typeof Primitive.Root> {
  axis?: string;
}

export function ScrollArea({ className, axis, children, ...rest }: ScrollAreaProps) {
  return (
    <Primitive.Root
      data-testid="scroll-area"
      className={mergeClassNames("scroll-area", className)}
      data-axis={axis}
      {...rest}
    >
      <Primitive.Viewport className="scroll-area-viewport">{children}</Primitive.Viewport>
      <ScrollBar />
      <Primitive.Corner />
    </Primitive.Root>
  );
}

/**
 * The remaining props come last, so a className given here replaces "scroll-bar" instead of being
 * merged with it.
 */
export function ScrollBar({ orientation = "vertical", ...rest }: ComponentProps<typeof Primitive.Scrollbar>) {
  return (
    <Primitive.Scrollbar className="scroll-bar" orientation={orientation} {...rest}>
      <Primitive.Thumb className="scroll-bar-thumb" />
    </Primitive.Scrollbar>
  );
}
