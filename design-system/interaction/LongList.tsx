import { type ReactNode, useEffect, useRef, useState } from "react";

/** How many items appear together. The first ones fill any window. */
const BLOCK_SIZE = 40;
/** How far outside what can be seen, in px, items are drawn. */
const MARGIN = "800px";

export interface LongListProps<Item> {
  items: readonly Item[];
  /** The usual height of an item in px, for those that were not drawn yet. */
  itemHeight: number;
  /** Gives a `li` with a key. */
  renderItem: (item: Item) => ReactNode;
}

/** A list of any length: only what is near the visible part of it is in the document. */
export function LongList<Item>({ items, itemHeight, renderItem }: LongListProps<Item>) {
  const starts = Array.from({ length: Math.ceil(items.length / BLOCK_SIZE) }, (_, block) => block * BLOCK_SIZE);
  return starts.map((start) => {
    const size = Math.min(BLOCK_SIZE, items.length - start);
    return (
      <Block key={start} isFirst={start === 0} height={size * itemHeight}>
        {() => items.slice(start, start + size).map(renderItem)}
      </Block>
    );
  });
}

interface BlockProps {
  isFirst: boolean;
  height: number;
  children: () => ReactNode;
}

function Block({ isFirst, height, children }: BlockProps) {
  const list = useRef<HTMLUListElement>(null);
  const [isNear, setNear] = useState(isFirst);
  /** As high as it was when it was last drawn. */
  const [drawnHeight, setDrawnHeight] = useState<number>();
  useEffect(() => {
    const observer = new IntersectionObserver(
      ([entry]) => {
        if (!entry) return;
        if (!entry.isIntersecting) setDrawnHeight((known) => entry.boundingClientRect.height || known);
        setNear(entry.isIntersecting);
      },
      { rootMargin: MARGIN, scrollMargin: MARGIN },
    );
    if (list.current) observer.observe(list.current);
    return () => observer.disconnect();
  }, []);
  return (
    <ul ref={list} style={isNear ? undefined : { height: drawnHeight ?? height }}>
      {isNear && children()}
    </ul>
  );
}
