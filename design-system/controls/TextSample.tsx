/*
 * Shows a text in a span, with font and size handed to the stylesheet as custom properties. An
 * omitted size stays undefined, or it would become the text "undefinedpx". The language also goes
 * into lang, by which browsers can choose fonts and hyphenation.
 */
import type { CSSProperties } from "react";
import { cssVars } from "../foundations/markup.ts";

export interface TextSampleProps {
  text: string;
  fontFamily?: string;
  /** The size of the text, in px. */
  fontSize?: number;
  testId?: string;
  language?: string;
  surface?: CSSProperties;
}

export function TextSample({ text, fontFamily, fontSize, testId, language, surface }: TextSampleProps) {
  return (
    <span
      data-testid="text-sample"
      data-instance={testId}
      data-language={language}
      lang={language}
      className="text-sample"
      style={cssVars(
        { "--font-sample": fontFamily, "--font-size-sample": fontSize === undefined ? undefined : `${fontSize}px` },
        surface,
      )}
    >
      {text}
    </span>
  );
}
