/** The page numbers a pager shows: both ends and the neighbourhood of the current page, "…" for what is left out. */
export function pageWindow(current: number, last: number): (number | "…")[] {
  const near = [current - 1, current, current + 1].filter((page) => page >= 1 && page <= last);
  const pages = [...new Set([1, ...near, last])].sort((a, b) => a - b);
  return pages.flatMap((page, index) => (page - (pages[index - 1] ?? 0) > 1 ? ["…" as const, page] : [page]));
}
