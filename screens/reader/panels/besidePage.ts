import type { ReaderPanel } from "#core/reader/readerState.ts";
import { useReaderDialogs } from "#core/reader/useReaderDialogs.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";

/** What can stand beside the page. All of it has the same place, so there is one at a time. */
type BesidePage = Exclude<ReaderPanel, "none"> | "contents" | "search";

/** Opens something beside the page, in the place of what stands there. */
export function openBesidePage(name: BesidePage): void {
  closePanel();
  const { searchOpen, setSearchOpen, setActivePanel } = useReaderStore.getState();
  // A search that is open already keeps its matches.
  if (searchOpen !== (name === "search")) setSearchOpen(!searchOpen);
  if (name === "contents") useReaderDialogs.getState().open("toc", true);
  else if (name !== "search") setActivePanel(name);
}

/** Closes the panel beside the page, the contents too. A search stays, with what was typed. */
export function closePanel(): void {
  useReaderStore.getState().setActivePanel("none");
  useReaderDialogs.getState().close("toc");
}
