import { Suspense } from "react";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { READER_PANELS } from "./readerPanels.ts";

export function ReaderSidePanel() {
  const panel = useReaderStore((state) => state.activePanel);
  const Panel = panel === "none" ? undefined : READER_PANELS[panel];
  return (
    Panel && (
      <Suspense>
        <Panel />
      </Suspense>
    )
  );
}
