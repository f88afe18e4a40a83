import { Suspense } from "react";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { useEscapeKey } from "#design/interaction/useEscapeKey.ts";
import { closePanel } from "../panels/besidePage.ts";
import { READER_PANELS } from "./readerPanels.ts";

export function ReaderSidePanel() {
  const panel = useReaderStore((state) => state.activePanel);
  useEscapeKey(() => {
    // A conversation goes on beside the page, where the same key closes the card of a word.
    if (panel !== "none" && panel !== "chat") closePanel();
  });
  const Panel = panel === "none" ? undefined : READER_PANELS[panel];
  return (
    Panel && (
      <Suspense>
        <Panel />
      </Suspense>
    )
  );
}
