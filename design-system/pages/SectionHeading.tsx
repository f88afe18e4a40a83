import type { ComponentProps } from "react";
import { mergeClassNames, mergeDefaults } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";

export interface SectionHeadingProps extends Omit<ComponentProps<"header">, "title"> {
  title: string;
  kicker?: string;
  blurb?: string;
  rule?: boolean;
  scale?: string;
}

const DEFAULTS = { rule: true, scale: "section" };

export function SectionHeading(props: SectionHeadingProps) {
  const { title, kicker, blurb, rule, scale, className, ...rest } = mergeDefaults(props, DEFAULTS);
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
      <h2 className="section-heading-title">{title}</h2>
      {blurb && <p className="section-heading-blurb">{blurb}</p>}
      <span className="section-heading-rule" aria-hidden="true" />
    </header>
  );
}
