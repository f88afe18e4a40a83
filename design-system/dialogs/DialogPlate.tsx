/*
 * Draws the title plate of a dialog. The heading takes its id from DialogTitleContext, so that the
 * surrounding dialog can refer to it as its name.
 */
import { useContext } from "react";
import { flagAttr } from "../foundations/markup.ts";
import { DialogTitleContext } from "./dialogTitle.ts";

export interface DialogPlateProps {
  kicker?: string;
  title: string;
  tab?: string;
  compact?: boolean;
  edge?: "modal" | "sheet";
}

/**
 * A line break in the title starts a new span: "One\nTwo" gives two. The line's text is its key,
 * so the lines of a title must differ.
 */
export function DialogPlate({ kicker, title, tab, compact, edge }: DialogPlateProps) {
  return (
    <div data-testid="dialog-plate" className="dialog-plate" data-edge={edge} data-compact={flagAttr(compact)}>
      <span className="dialog-plate-grain" aria-hidden="true" />
      <div className="dialog-plate-body">
        {kicker && <p className="dialog-plate-kicker">{kicker}</p>}
        <h2 className="dialog-plate-title" id={useContext(DialogTitleContext)}>
          {title.split("\n").map((line) => (
            <span key={line} className="dialog-plate-line">
              {line}
            </span>
          ))}
        </h2>
      </div>
      {tab && <span className="dialog-plate-tab">{tab}</span>}
    </div>
  );
}
