import type { CSSProperties } from "react";
import { composeFontStack, type FontEntry } from "#core/base/registry/fontLookup.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { cssVars } from "#design/foundations/markup.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { ReadingPreview } from "#design/settings/ReadingPreview.tsx";
import type { DisplayScope } from "./displayScopes.ts";

interface ReadingPreviewBlockProps {
  text: string;
  id?: string;
  /** The size of the text; by default that of all books. */
  fontSize?: number;
  /**
   * The font; by default that of books for which none was chosen: the stylesheet's, which knows the characters of each
   * language.
   */
  font?: FontEntry | null;
  language?: string;
  /** "line": one line without a frame. */
  variant?: "line";
  surface?: CSSProperties;
  texture?: string | null;
}

/** A sample of text as the reader would show it. */
export function ReadingPreviewBlock({
  text,
  id = "settings-reading-preview",
  fontSize,
  font,
  language,
  variant,
  surface,
  texture,
}: ReadingPreviewBlockProps) {
  const paper = usePaper();
  const chosenSize = useReadingPrefsStore((state) => state.prefs.fontSize);
  const family = font ? composeFontStack(font) : undefined;
  const style = cssVars({ "--rp-family": family, "--rp-fs": `${fontSize ?? chosenSize}px` }, surface);
  if (variant === "line") {
    return (
      <div
        data-testid={id}
        className="reading-preview"
        data-variant="line"
        data-paper={paper}
        lang={language}
        style={style}
      >
        {text}
      </div>
    );
  }
  return (
    <ReadingPreview testId={id} texture={texture} surface={style}>
      {text}
    </ReadingPreview>
  );
}

/** The colour that the scope gives to the paper which is shown now, as a preview's surface. */
export function useScopeSurface({ colors }: DisplayScope): CSSProperties | undefined {
  const color = usePaper() === "night" ? colors.dark : colors.light;
  return cssVars({ "--rp-bg": color ?? undefined });
}
