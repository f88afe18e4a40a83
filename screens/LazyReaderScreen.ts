import { lazyComponent } from "./lazyComponent.ts";

export const LazyReaderScreen = lazyComponent("ReaderScreen", () => import("./reader/ReaderScreen.tsx"));
