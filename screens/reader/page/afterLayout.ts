const waiting = new Set<() => void>();
let observer: ResizeObserver | undefined;

/**
 * Runs once the coming frame is laid out, before anybody sees it. What asks for sizes or the selection any earlier makes the
 * browser lay out the page right then. Gives the way to call it off.
 */
export function afterLayout(work: () => void): () => void {
  observer ??= new ResizeObserver(() => {
    observer?.disconnect();
    const works = [...waiting];
    waiting.clear();
    for (const run of works) run();
  });
  // An observer is told the size of a new element right after layout, which is the time for the work.
  if (waiting.size === 0) observer.observe(document.documentElement);
  waiting.add(work);
  return () => waiting.delete(work);
}
