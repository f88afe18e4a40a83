import { useLayoutEffect, useState } from "react";
import { createRoot } from "react-dom/client";
import type { Book } from "#core/backend/records.ts";
import { useEffectivePrefs } from "#core/reader/effectivePrefs.ts";
import { useBookPrefsStore } from "#core/reader/useBookPrefsStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { useReadingPrefsStore } from "#core/reader/useReadingPrefsStore.ts";
import { setFontLookup } from "#core/registry/fontLookup.ts";
import { setStorageProviders } from "#core/registry/storageProviders.ts";
import { usePaginationCache } from "#core/text/pagination/usePaginationCache.ts";
import { getSqliteSentenceStore } from "#core/text/SqliteSentenceStore.ts";
import { cssVars } from "#design/markup.ts";
import "#design/styles/index.css";
import { ReaderParagraphs } from "#screens/reader/page-text/ReaderParagraphs.tsx";
import { desktopFontLookup } from "#src/adapters/desktopFontLookup.ts";

/** The reader's page without the rest of the program, for measurements and for tests of the layout. */
function PageAlone() {
  const [page, setPage] = useState<HTMLElement | null>(null);
  const [size, setSize] = useState({ width: 0, height: 0 });
  useLayoutEffect(() => {
    if (!page) return;
    const observer = new ResizeObserver(([entry]) => entry && setSize(entry.contentRect));
    observer.observe(page);
    return () => observer.disconnect();
  }, [page]);
  usePaginationCache(size.width, size.height, page);

  const { fontSize } = useEffectivePrefs();
  const shownFontSize = useReaderStore((state) => state.paragraphsFontSize) ?? fontSize;
  const paragraphs = useReaderStore((state) => state.classifiedParagraphs);
  const currentPage = useReaderStore((state) => state.currentPage);
  const language = useReaderStore((state) => state.book?.language);
  const frame = {
    position: "absolute",
    inset: 0,
    padding: "40px 12%",
    overflow: "auto",
    scrollbarWidth: "none",
  } as const;
  return (
    <div style={{ position: "fixed", inset: 0 }}>
      <div
        ref={setPage}
        data-testid="reader-page"
        style={{ ...frame, ...cssVars({ "--el-font": `${shownFontSize}px` }) }}
      >
        <div lang={language}>
          <ReaderParagraphs paragraphs={paragraphs} page={currentPage} editable />
        </div>
      </div>
      <div
        data-reader-probe=""
        lang={language}
        style={{ ...frame, visibility: "hidden", ...cssVars({ "--el-font": `${fontSize}px` }) }}
      />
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
    useReadingPrefsStore.setState(({ prefs }) => ({ prefs: { ...prefs, fontSize } }));
  },
};
export type PageAloneDriver = typeof pageAlone;
Object.assign(window, { pageAlone });

createRoot(document.getElementById("root") as HTMLElement).render(<PageAlone />);
