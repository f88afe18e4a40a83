/*
 * Renders a section's title with an optional kicker above and blurb below, and leaves size, rule
 * and paper to styles that select on its data attributes.
 */
import type { ComponentProps } from "react";
import { mergeClassNames, mergeDefaults } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";

export interface SectionHeadingProps extends Omit<ComponentProps<"header">, "title"> {
  title: string;
  kicker?: string;
  blurb?: string;
  /**
   * The rule's span is rendered either way; this only sets `data-rule` to "true" or "false".
   */
  rule?: boolean;
  /** A "page" heading is the page's first. */
  scale?: "section" | "page";
}

const DEFAULTS = { rule: true, scale: "section" as "section" | "page" };

export function SectionHeading(props: SectionHeadingProps) {
  // What isn't named here, such as `lang`, reaches the header through `rest`, which comes last and
  // so wins over the attributes above it.
  const { title, kicker, blurb, rule, scale, className, ...rest } = mergeDefaults(props, DEFAULTS);
  const Title = scale === "page" ? "h1" : "h2";
  return (
    <header
      data-testid="section-heading"
      className={mergeClassNames("section-heading", className)}
      data-scale={scale}
      data-rule={rule ? "true" : "false"}
      data-paper={usePaper()}
      {...rest}
    >
      {kicker && <p className="section-heading-kicker">{kicker}</p>}
      <Title className="section-heading-title">{title}</Title>
      {blurb && <p className="section-heading-blurb">{blurb}</p>}
      <span className="section-heading-rule" aria-hidden="true" />
    </header>
  );
}
