import { useT } from "#core/base/locale/translate.ts";
import type { CatalogBook } from "#core/data/backend/records/catalog.ts";
import { useCatalogCover } from "#core/home/catalogCovers.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { makeCoverArt } from "#design/shelf/coverArt.ts";
import { GeneratedCoverArt } from "#design/shelf/GeneratedCoverArt.tsx";
import { LibraryAddBtn, LibraryCard } from "#design/shelf/LibraryCard.tsx";

interface LibraryBookCardProps {
  book: CatalogBook;
  /** This book is being added to the shelf. */
  adding: boolean;
  /** Some book is being added, so that no other one can be. */
  disabled: boolean;
  onAdd: (book: CatalogBook) => void;
}

export function LibraryBookCard({ book, adding, disabled, onAdd }: LibraryBookCardProps) {
  const t = useT();
  return (
    <div data-testid="library-book-card" className="u-contents">
      <LibraryCard
        catalogId={book.id}
        title={book.title}
        language={book.languages[0]}
        author={book.authors[0]?.name}
        meta={catalogBookMeta(book)}
        cover={<CatalogBookCover book={book} />}
        action={
          <LibraryAddBtn
            label={t(adding ? "library.adding" : "library.add")}
            busy={adding}
            disabled={!adding && (disabled || !book.formats.txt)}
            onAdd={() => onAdd(book)}
          />
        }
      />
    </div>
  );
}

function CatalogBookCover({ book }: { book: CatalogBook }) {
  const paper = usePaper();
  const { coverUrl, onError } = useCatalogCover(book);
  return (
    <GeneratedCoverArt
      seed={makeCoverArt(book.title)}
      title={book.title}
      author={book.authors[0]?.name}
      src={coverUrl}
      onError={onError}
      showType
      paper={paper}
    />
  );
}

/** The book's language and the year in which its author died: "DE · 1924". */
function catalogBookMeta({ languages, authors }: CatalogBook): string {
  return [languages[0]?.toUpperCase(), authors[0]?.deathYear].filter(Boolean).join(" · ");
}
