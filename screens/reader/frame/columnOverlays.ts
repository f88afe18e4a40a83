import { InkPadMount } from "../ink/InkPadMount.tsx";
import { InkBarMount, InkUndoMount } from "../ink/InkTools.tsx";
import { RecallAnswerMount } from "../recall/RecallAnswerMount.tsx";
import { RecallBars } from "../recall/RecallBars.tsx";
import type { ReaderPart } from "./ReaderParts.tsx";

/** What lies over the page and stays while it is turned. */
export const COLUMN_OVERLAYS: readonly ReaderPart[] = [
  { Part: InkBarMount },
  { Part: InkUndoMount },
  { Part: RecallBars, only: "full-feature" },
  { Part: InkPadMount, only: "full-feature" },
  { Part: RecallAnswerMount, only: "full-feature" },
];
