import { useReaderDialogs } from "../dialogs/useReaderDialogs.ts";
import { lazyPart } from "../ReaderParts.tsx";

const TocPanel = lazyPart(() => import("./TocPanel.tsx"), "TocPanel");

export function TocPanelHost() {
  const isOpen = useReaderDialogs((state) => state.inputs.toc);
  return isOpen && <TocPanel close={() => useReaderDialogs.getState().close("toc")} />;
}
