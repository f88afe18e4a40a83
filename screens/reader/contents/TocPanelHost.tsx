import type { ComponentType } from "react";
import { lazyComponent } from "../../lazyComponent.ts";
import { useReaderDialogs } from "../dialogs/useReaderDialogs.ts";

const TocPanel: ComponentType<{ close: () => void }> = lazyComponent("TocPanel", () => import("./TocPanel.tsx"));

export function TocPanelHost() {
  const isOpen = useReaderDialogs((state) => state.inputs.toc);
  return isOpen && <TocPanel close={() => useReaderDialogs.getState().close("toc")} />;
}
