import type { ReactNode } from "react";

interface ReaderDrawerProps {
  kind: "bookmarks" | "notes" | "vocab";
  layout?: "rows" | "cards";
  children: ReactNode;
}

/** The list that a side panel holds. */
export function ReaderDrawer({ kind, layout = "rows", children }: ReaderDrawerProps) {
  return (
    <div data-testid="drawer" className="el-drawer" data-kind={kind} data-layout={layout}>
      {children}
    </div>
  );
}
