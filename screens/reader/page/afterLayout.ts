/**
 * Runs once the coming frame is laid out, before anybody sees it. What asks for sizes or the selection any earlier makes the
 * browser lay out the page right then. Gives the way to call it off.
 */
export function afterLayout(work: () => void): () => void {
  // A new observer is always told the first size, and then is the time for it.
  const observer = new ResizeObserver(() => {
    observer.disconnect();
    work();
  });
  observer.observe(document.documentElement);
  return () => observer.disconnect();
}
