import type { ComponentProps } from "react";
import { mergeClassNames } from "./markup.ts";
import { usePaper } from "./PaperContext.ts";

/** The class of the plain box that places a component inside another one's layout. */
export const SKELETON_HOST_CLASS = "sc-host";

export interface SkeletonProps extends ComponentProps<"div"> {
  size?: "title" | "meta" | "line" | "heading" | "card";
}

export function Skeleton({ className, size, ...rest }: SkeletonProps) {
  return (
    <div
      data-testid="skeleton"
      className={mergeClassNames("skeleton-block", className)}
      data-size={size}
      data-paper={usePaper()}
      {...rest}
    />
  );
}
