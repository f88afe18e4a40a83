import { useState } from "react";
import { useDesktopT, useT } from "#core/base/locale/translate.ts";
import { CheckboxLabel } from "#design/controls/CheckboxLabel.tsx";
import { PageToolbar } from "#design/controls/PageToolbar.tsx";
import { ErrorBanner } from "#design/dialogs/ErrorBanner.tsx";
import { BOTTOM_BAR_INSET_CLASS } from "#design/pages/PageShell.tsx";
import { CardGrid } from "#design/shelf/CardGrid.tsx";
import "./library.css";
import { LibraryBookCard } from "./LibraryBookCard.tsx";
import { useCatalogAdd } from "./useCatalogAdd.ts";
import { type CatalogSearch, useCatalogSearch } from "./useCatalogSearch.ts";

const PLACEHOLDERS = 10;

/** Books that are free for everyone, to be found and put on the shelf. */
export function LibraryTab() {
  const t = useT();
  const desktopT = useDesktopT();
  const [text, setText] = useState("");
  const [localOnly, setLocalOnly] = useState(false);
  const { search, retry } = useCatalogSearch(text);
  const hits = typeof search === "object" && "page" in search ? search.page.totalHits : 0;
  return (
    <main className={`el-screen ${BOTTOM_BAR_INSET_CLASS}`} data-instance="library-body" data-tour-target="discover">
      <h2 className="sr-only">{t("home.tabs.library")}</h2>
      <PageToolbar
        count={hits > 0 && t("library.resultCount", { count: hits.toLocaleString() })}
        search={{
          value: text,
          onChange: setText,
          placeholder: t("library.searchPlaceholder"),
          testId: "library-search-input",
        }}
      >
        <CheckboxLabel testId="library-local-only-toggle" checked={localOnly} onChange={setLocalOnly}>
          {desktopT("library.localOnly")}
        </CheckboxLabel>
      </PageToolbar>
      <hr className="home-rule" />
      <LibraryResults search={search} hasText={text !== ""} localOnly={localOnly} onRetry={retry} />
    </main>
  );
}

interface LibraryResultsProps {
  search: CatalogSearch;
  /** Whether anything is typed, be it only blanks, which are not searched for. */
  hasText: boolean;
  localOnly: boolean;
  onRetry: () => void;
}

function LibraryResults({ search, hasText, localOnly, onRetry }: LibraryResultsProps) {
  const t = useT();
  const { addingId, add } = useCatalogAdd(localOnly);
  if (search === "nothing-asked") {
    return <CardGrid variant="discover" note={t(hasText ? "library.noResults" : "library.searchHint.title")} />;
  }
  if (search === "running") return <CardGrid variant="discover" testId="library-loading" count={PLACEHOLDERS} />;
  if ("failure" in search) {
    const message = t(search.failure === "refused" ? "upload.errors.internal" : "login.networkError");
    return <ErrorBanner message={message} retryLabel={t("common.retry")} onRetry={onRetry} />;
  }
  const { hits } = search.page;
  if (hits.length === 0) return <CardGrid variant="discover" note={t("library.noResults")} />;
  return (
    <CardGrid variant="discover" testId="library-result-grid">
      {hits.map((book) => (
        <LibraryBookCard
          key={book.id}
          book={book}
          adding={book.id === addingId}
          disabled={addingId !== null}
          onAdd={add}
        />
      ))}
    </CardGrid>
  );
}
