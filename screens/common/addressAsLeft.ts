import { useEffect, useLayoutEffect } from "react";
import { useLocation, useNavigate } from "react-router";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";
import { useLatest } from "#design/interaction/useLatest.ts";

interface LeftScreen {
  /** The query: the tab, the page, the search and the filters. */
  search: string;
  scrollTop: number;
}

/** How screens were left, by their paths. */
const screens = new Map<string, LeftScreen>();
/** The address of the book from which somebody went on to the settings or the voices. */
let openBook: string | undefined;

onPersonLeaves({
  forget() {
    screens.clear();
    openBook = undefined;
  },
});

/** The address of a screen as the reader left it. */
export function addressAsLeft(path: string): string {
  return path + (screens.get(path)?.search ?? "");
}

/** Has ways back to this screen lead to the part of it that was shown, scrolled as it was. */
export function useKeptAddress(): void {
  const { pathname, search } = useLocation();
  const latest = useLatest({ pathname, search });
  useLayoutEffect(() => {
    const { pathname, search } = latest.current;
    const screen = document.querySelector(".page-ground");
    const left = screens.get(pathname);
    const stop = screen && left?.search === search ? scrollOnceLongEnough(screen, left.scrollTop) : undefined;
    return () => {
      stop?.();
      screens.set(latest.current.pathname, { search: latest.current.search, scrollTop: screen?.scrollTop ?? 0 });
    };
  }, [latest]);
  useEffect(() => {
    screens.set(pathname, { search, scrollTop: 0 });
    openBook = undefined;
  }, [pathname, search]);
}

/** A screen that has just opened still gets its content. Whoever does something meanwhile isn't moved. */
function scrollOnceLongEnough(screen: Element, top: number): () => void {
  const stop = () => {
    growth.disconnect();
    for (const type of ["wheel", "pointerdown", "keydown"]) screen.removeEventListener(type, stop);
  };
  const scroll = () => {
    screen.scrollTop = top;
    if (screen.scrollTop > top - 1) stop();
  };
  const growth = new MutationObserver(scroll);
  growth.observe(screen, { childList: true, subtree: true });
  for (const type of ["wheel", "pointerdown", "keydown"]) screen.addEventListener(type, stop, { passive: true });
  scroll();
  return stop;
}

/** Has the settings and the voices lead back to this screen's book. */
export function useKeptBook(): void {
  const { pathname } = useLocation();
  useEffect(() => {
    openBook = pathname;
  }, [pathname]);
}

/** Leads back to the book that was left for this screen, if there is one. */
export function useWayBackToBook(): (() => void) | undefined {
  const navigate = useNavigate();
  const book = openBook;
  return book === undefined ? undefined : () => void navigate(book);
}
