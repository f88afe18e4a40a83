import { useEffect, useLayoutEffect, useState } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { afterLayout } from "./afterLayout.ts";

/**
 * No margins: those are the style sheet's. What is taken off here moves no line, but is part of the size by which stored
 * pages are known, so that with other numbers all of them would be made anew.
 */
const OFF_WIDTH = 64;
const OFF_HEIGHT = 56;

/** Tells whether pages were laid out for the present window. What fits on them is measured on the page itself. */
interface PageSize {
  pageWidth: number;
  pageHeight: number;
}

interface ContentSize {
  width: number;
  height: number;
  /** The vertical padding around the text. */
  padY: number;
}

/** The size that pages are laid out for; not above zero until it is measured. */
export function usePageSize(column: HTMLElement | null, page: HTMLElement | null): PageSize {
  const columnSize = useContentSize(column, "column");
  const contentSize = useContentSize(page, "page");
  const { pageWidth, pageHeight } = pageSizeOf(columnSize, contentSize);
  const { padY } = contentSize;

  useEffect(() => {
    if (!page) return;
    const logFit = () => afterLayout(() => logPageFit(page, { budget: pageHeight, padY }));
    logFit();
    return useReaderStore.subscribe(({ currentPage }, before) => {
      if (currentPage?.pageNumber !== before.currentPage?.pageNumber) logFit();
    });
  }, [page, pageHeight, padY]);

  return { pageWidth, pageHeight };
}

function pageSizeOf(column: ContentSize, page: ContentSize): PageSize {
  return { pageWidth: page.width - OFF_WIDTH, pageHeight: column.height - page.padY - OFF_HEIGHT };
}

/** Reads the same size once, for elements that don't change. */
export function readPageSize(column: HTMLElement, page: HTMLElement): PageSize {
  return pageSizeOf(contentSizeOf(column), contentSizeOf(page));
}

function logPageFit(page: HTMLElement, sizes: { budget: number; padY: number }): void {
  const pageNumber = useReaderStore.getState().currentPage?.pageNumber;
  if (pageNumber === undefined) return;
  const heading = page.querySelector<HTMLElement>('[data-testid="chapter-heading"]')?.offsetHeight ?? null;
  clientLogger.info("[page-fit]", { page: pageNumber, pageScroll: page.scrollHeight, heading, ...sizes });
}

function useContentSize(element: HTMLElement | null, name: string): ContentSize {
  const [size, setSize] = useState<ContentSize>({ width: 0, height: 0, padY: 0 });
  // A page that is just put up is measured at once: the book's pages wait for it.
  useLayoutEffect(() => {
    if (!element) return;
    const measure = () => {
      const { width, height, padY } = contentSizeOf(element);
      clientLogger.info(`[useContentSize] ${name} resize`, { h: height, w: width, padY });
      setSize((size) => (size.width === width && size.height === height ? size : { width, height, padY }));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [element, name]);
  return size;
}

function contentSizeOf(element: HTMLElement): ContentSize {
  const style = getComputedStyle(element);
  const [left, right, top, bottom] = [style.paddingLeft, style.paddingRight, style.paddingTop, style.paddingBottom].map(
    Number.parseFloat,
  ) as [number, number, number, number];
  const height = Math.round(element.clientHeight - top - bottom);
  return {
    width: Math.round(element.clientWidth - left - right),
    height,
    padY: element.clientHeight - height,
  };
}
