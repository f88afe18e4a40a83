import { useEffect, useState } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { afterLayout } from "./afterLayout.ts";

/** What a layout leaves free of the page on each axis. */
const PAGE_MARGIN_X = 64;
const PAGE_MARGIN_Y = 56;

interface PageSize {
  pageWidth: number;
  pageHeight: number;
}

interface ContentSize {
  width: number;
  height: number;
  /** The vertical padding around it. */
  padY: number;
}

/** The size that pages are laid out for; not above zero until it is measured. */
export function usePageSize(column: HTMLElement | null, page: HTMLElement | null): PageSize {
  const { height: readerHeight } = useContentSize(column, "column");
  const { width: readerWidth, padY } = useContentSize(page, "page");
  const pageWidth = readerWidth - PAGE_MARGIN_X;
  const pageHeight = readerHeight - padY - PAGE_MARGIN_Y;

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

function logPageFit(page: HTMLElement, sizes: { budget: number; padY: number }): void {
  const pageNumber = useReaderStore.getState().currentPage?.pageNumber;
  if (pageNumber === undefined) return;
  const heading = page.querySelector<HTMLElement>('[data-testid="chapter-heading"]')?.offsetHeight ?? null;
  clientLogger.info("[page-fit]", { page: pageNumber, pageScroll: page.scrollHeight, heading, ...sizes });
}

function useContentSize(element: HTMLElement | null, name: string): ContentSize {
  const [size, setSize] = useState<ContentSize>({ width: 0, height: 0, padY: 0 });
  useEffect(() => {
    if (!element) return;
    const observer = new ResizeObserver(([entry]) => {
      if (!entry) return;
      const width = Math.round(entry.contentRect.width);
      const height = Math.round(entry.contentRect.height);
      const padY = element.clientHeight - height;
      clientLogger.info(`[useContentSize] ${name} resize`, { h: height, w: width, padY });
      setSize({ width, height, padY });
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [element, name]);
  return size;
}
