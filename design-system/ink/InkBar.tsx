/*
 * Two bars that sit on a page being read: one to choose a tool and a colour, one that reports a
 * deletion and offers to undo it. Neither keeps state of its own. What they show comes in as props
 * and each press goes out through a callback, so a choice shows as taken only once the caller
 * passes the new `tool` or `value`.
 */
import { Icon } from "../foundations/Icon.tsx";
import { flagAttr } from "../foundations/markup.ts";
import { useOpenerFocus } from "../interaction/useOpenerFocus.ts";
import { InkColorDots } from "./InkColorDots.tsx";
import { PageBar } from "./PageBar.tsx";

type Tool = "pen" | "highlighter";

/**
 * The order here is the order of the buttons. `as const` keeps each `tool` a literal type, so it
 * can index `labels` and be handed to `onTool` without a cast.
 */
const TOOLS = [
  { tool: "pen", icon: "pen-line" },
  { tool: "highlighter", icon: "highlighter" },
] as const;

export interface InkBarProps {
  tool: Tool;
  colors: readonly string[];
  /** The colour of the current tool. */
  value: string;
  /**
   * A member added to `Tool` must get a label here to compile, but it gets a button only through
   * an entry in `TOOLS`.
   */
  labels: Record<Tool | "done", string>;
  onTool: (tool: Tool) => void;
  onColor: (color: string) => void;
  onDone: () => void;
}

/** The bar of tools and colours that is shown while the page is written on. */
export function InkBar({ tool: current, colors, value, labels, onTool, onColor, onDone }: InkBarProps) {
  useOpenerFocus();
  return (
    <PageBar testId="ink-bar" place="bottom">
      {TOOLS.map(({ tool, icon }) => (
        <button
          key={tool}
          type="button"
          data-testid={`ink-tool-${tool}`}
          className="ink-bar-tool corvane-ia corvane-hit"
          data-tool={tool}
          data-on={flagAttr(tool === current)}
          aria-pressed={tool === current}
          title={labels[tool]}
          aria-label={labels[tool]}
          onClick={() => onTool(tool)}
        >
          <Icon name={icon} size={16} />
        </button>
      ))}
      <div data-testid="ink-bar-colors" className="ink-bar-colors">
        <InkColorDots compact testIdPrefix="ink-bar-color" colors={colors} value={value} onColor={onColor} />
      </div>
      <button type="button" data-testid="ink-bar-done" className="page-bar-btn corvane-ia corvane-hit" onClick={onDone}>
        {labels.done}
      </button>
    </PageBar>
  );
}

export interface InkUndoToastProps {
  labels: { deleted: string; undo: string };
  onUndo: () => void;
}

/**
 * There is no timer here: the toast stays until the caller stops rendering it, after an undo as
 * well.
 */
export function InkUndoToast({ labels, onUndo }: InkUndoToastProps) {
  return (
    <PageBar testId="ink-undo-toast" place="above-bottom" isStatus>
      <span>{labels.deleted}</span>
      <button type="button" data-testid="ink-undo" className="page-bar-link corvane-ia corvane-hit" onClick={onUndo}>
        {labels.undo}
      </button>
    </PageBar>
  );
}
