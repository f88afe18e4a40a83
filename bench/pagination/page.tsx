import { useState } from "react";
import { createRoot } from "react-dom/client";
import type { Book } from "#core/backend/records.ts";
import { useReaderFontFamily } from "#core/reader/effectivePrefs.ts";
import { useBookPrefsStore } from "#core/reader/useBookPrefsStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { useReadingPrefsStore } from "#core/reader/useReadingPrefsStore.ts";
import { setFontLookup } from "#core/registry/fontLookup.ts";
import { setStorageProviders } from "#core/registry/storageProviders.ts";
import { usePaginationCache } from "#core/text/pagination/usePaginationCache.ts";
import { getSqliteSentenceStore } from "#core/text/SqliteSentenceStore.ts";
import { cssVars } from "#design/markup.ts";
import "#design/styles/index.css";
import { useLayoutFontSize } from "#screens/reader/displayPreferences.ts";
import { ReaderContent } from "#screens/reader/page/ReaderContent.tsx";
import { usePageSize } from "#screens/reader/page/usePageSize.ts";
import "#screens/reader/reader.css";
import { desktopFontLookup } from "#src/adapters/desktopFontLookup.ts";

/** The reader's page without the rest of the program, for measurements and for tests of the layout. */
function PageAlone() {
  const [column, setColumn] = useState<HTMLElement | null>(null);
  const [page, setPage] = useState<HTMLElement | null>(null);
  const { pageWidth, pageHeight } = usePageSize(column, page);
  usePaginationCache(pageWidth, pageHeight, page);
  const variables = cssVars({ "--el-font": `${useLayoutFontSize()}px`, "--font-serif": useReaderFontFamily() });
  return (
    <div className="el-reader" style={{ ...variables, height: "100vh" }}>
      <div className="el-reader-body">
        <ReaderContent columnRef={setColumn} pageRef={setPage} />
      </div>
    </div>
  );
}

setFontLookup(desktopFontLookup);
setStorageProviders({ sentenceStore: getSqliteSentenceStore() });
useReadingPrefsStore.setState({ status: "ready" });
useBookPrefsStore.setState({ status: "ready" });

/** What a test or a measurement drives the page with. */
const pageAlone = {
  store: useReaderStore,
  openBook(book: Pick<Book, "id" | "language" | "content" | "contentHash">, rawStart: number | null = null) {
    useReaderStore.getState().setBook(book as Book);
    useReaderStore.setState({ serverAnchorText: null, serverRawStart: rawStart });
  },
  setFontSize(fontSize: number) {
    useReadingPrefsStore.setState(({ prefs }) => ({ prefs: { ...prefs, fontSize, fontSizeIsDefault: false } }));
  },
};
export type PageAlone = typeof pageAlone;
Object.assign(window, { pageAlone });

createRoot(document.getElementById("root") as HTMLElement).render(<PageAlone />);
