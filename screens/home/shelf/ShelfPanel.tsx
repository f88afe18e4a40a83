import { analytics } from "#core/base/analytics/analytics.ts";
import { AddBookClick } from "#core/base/analytics/analyticsEvents.ts";
import { useT } from "#core/base/locale/translate.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { BRAND_MARK_SRC, EmptyState } from "#design/pages/EmptyState.tsx";
import { ShelfBlank, ShelfGrid } from "#design/shelf/BookShelf.tsx";
import { BookshelfLoading } from "#design/shelf/BookshelfLoading.tsx";
import { BookCard } from "../card/BookCard.tsx";
import { ShelfHeader } from "./ShelfHeader.tsx";
import type { BookShelf } from "./useBookShelf.ts";

interface ShelfProps {
  shelf: BookShelf;
  onUpload: () => void;
}

export function ShelfPanel({ shelf, onUpload }: ShelfProps) {
  return (
    <ShelfHeader
      shelf={shelf}
      onUpload={onUpload}
      grid={shelf.loading ? <BookshelfLoading /> : <ShelfBody shelf={shelf} onUpload={onUpload} />}
    />
  );
}

function ShelfBody({ shelf, onUpload }: ShelfProps) {
  const isKnown = !shelf.failed && shelf.trouble !== "failed";
  // What could not be loaded is not empty: the banner above says what is the matter.
  if (shelf.books.length === 0 && !isKnown) return null;
  return shelf.languageCounts.length === 0 ? <EmptyShelf onUpload={onUpload} /> : <ShelfResults shelf={shelf} />;
}

function ShelfResults({ shelf }: { shelf: BookShelf }) {
  const t = useT();
  const query = shelf.search.committed;
  if (shelf.books.length === 0) {
    return (
      <ShelfBlank
        title={query === "" ? t("home.tabs.filteredEmpty") : t("home.noResultsTitle", { query })}
        body={t("home.noResultsBody")}
      />
    );
  }
  return (
    <ShelfGrid>
      {shelf.books.map((book) => (
        <BookCard key={book.id} book={book} onDelete={shelf.handleDelete} onRename={shelf.handleRename} />
      ))}
    </ShelfGrid>
  );
}

function EmptyShelf({ onUpload }: Pick<ShelfProps, "onUpload">) {
  const t = useT();
  return (
    <div data-testid="empty-shelf" className="home-first-run">
      <EmptyState
        size="lg"
        drop="shelf-app"
        paper={usePaper()}
        markSrc={BRAND_MARK_SRC}
        title={t("home.emptyTitle")}
        body={t("home.emptyDescription")}
        cta={t("home.uploadFirst")}
        onCta={() => {
          analytics.track(AddBookClick, { from: "empty-shelf" });
          onUpload();
        }}
      />
    </div>
  );
}
