import type { ReactNode } from "react";
import { useReaderPaperColor } from "#core/reader/preferences/effectivePrefs.ts";
import { cssVars } from "#design/foundations/markup.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";

/** The window's full-size surface; its paper is the background of everything. */
export function AppWindow({ children }: { children: ReactNode }) {
  const paper = usePaper() === "night" ? "night" : "light";
  return (
    <div className="el-window" data-paper={paper} style={cssVars({ "--open-paper": useReaderPaperColor() })}>
      <div className="u-fill u-fill-slot">{children}</div>
    </div>
  );
}
