import { type ReactNode, useEffect, useRef, useState } from "react";

/** How many items are in the document at a time: more than any window shows. */
const DRAWN = 80;
/** How many of the drawn items stand above what can be seen. */
const ABOVE = 24;
/** By how many the drawn items change at once, so that they don't with each scrolled line. */
const STEP = 16;

export interface LongListProps<Item> {
  items: readonly Item[];
  /** The usual height of an item in px. */
  itemHeight: number;
  /** Gives a `li` with a key. */
  renderItem: (item: Item) => ReactNode;
  /** The place of the item that is scrolled to whenever it is another one; first 0. */
  shown?: number;
}

/** A list of any length: only what is near its visible part is in the document. */
export function LongList<Item>({ items, itemHeight, renderItem, shown = 0 }: LongListProps<Item>) {
  const list = useRef<HTMLUListElement>(null);
  const [wanted, setFirst] = useState(0);
  const [aim, setAim] = useState(0);
  if (shown !== aim) {
    setAim(shown);
    if (shown < wanted || shown >= wanted + DRAWN) setFirst(Math.max(0, shown - ABOVE));
  }
  // The list may have become shorter.
  const first = Math.min(wanted, Math.max(0, items.length - DRAWN));
  const rest = Math.max(0, items.length - first - DRAWN);

  const seen = useRef(0);
  useEffect(() => {
    if (shown === seen.current) return;
    seen.current = shown;
    list.current?.children[shown - first + 1]?.scrollIntoView({ block: "nearest" });
  }, [shown, first]);

  useEffect(() => {
    const follow = () => {
      const scrolled = -(list.current?.getBoundingClientRect().top ?? 0);
      const firstVisible = Math.floor(scrolled / itemHeight);
      setFirst(Math.max(0, Math.floor((firstVisible - ABOVE) / STEP) * STEP));
    };
    // Listens to whichever element around the list scrolls.
    window.addEventListener("scroll", follow, { capture: true, passive: true });
    return () => window.removeEventListener("scroll", follow, { capture: true });
  }, [itemHeight]);

  return (
    <ul ref={list}>
      {/* The blanks around the items are items, too: the browser keeps what is seen in its place when they change. */}
      <li aria-hidden="true" style={{ height: first * itemHeight }} />
      {items.slice(first, first + DRAWN).map(renderItem)}
      <li aria-hidden="true" style={{ height: rest * itemHeight }} />
    </ul>
  );
}
