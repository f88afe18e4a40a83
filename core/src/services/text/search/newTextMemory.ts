import type { NewText } from "./SearchIndexClient.ts";

export interface NewTextMemory extends NewText {
  /** Tells all that has been heard, and the rest as it comes. */
  tellText(listener: NewText): void;
}

/** Hears of a new text for a search that may be interested later. */
export function newTextMemory(): NewTextMemory {
  let listener: NewText | undefined;
  const heard: ((listener: NewText) => void)[] = [];
  const hear = (tell: (listener: NewText) => void) => {
    if (listener) tell(listener);
    else heard.push(tell);
  };
  return {
    add: (sentences) => hear((listener) => listener.add(sentences)),
    end: () => hear((listener) => listener.end()),
    drop: () => hear((listener) => listener.drop()),
    tellText(to) {
      listener = to;
      for (const tell of heard.splice(0)) tell(to);
    },
  };
}
