import { useReaderStore } from "../../reader/useReaderStore.ts";
import { loadSentenceStarts } from "../enrichSentences.ts";
import { resolveToc, sameTocEntries } from "./tocResolution.ts";

/**
 * Puts the open book's table of contents into the reader store. Sentences are counted in a worker, so it comes a moment
 * after the first page. The breaks before chapters don't wait for it: enrichment finds them by itself.
 */
export async function ensureTocSet(rawContent: string): Promise<void> {
  const starts = await loadSentenceStarts(rawContent);
  const { rawContent: openContent, rawApiToc, manualTocOverlay, toc } = useReaderStore.getState();
  if (openContent !== rawContent) return;
  const resolved = resolveToc(rawContent, starts, { stored: rawApiToc, manual: manualTocOverlay });
  // Whoever watches the table of contents is woken only by a change.
  if (!sameTocEntries(toc, resolved)) useReaderStore.setState({ toc: resolved });
}
