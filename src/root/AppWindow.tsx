import type { ReactNode } from "react";
import { usePaper } from "#design/foundations/PaperContext.ts";

/** The window's full-size surface; its paper is the background of everything. */
export function AppWindow({ children }: { children: ReactNode }) {
  const paper = usePaper() === "night" ? "night" : "light";
  return (
    <div className="el-window" data-paper={paper}>
      <div className="u-fill u-fill-slot">{children}</div>
    </div>
  );
}
