import { bookLanguageLabel } from "#core/base/language/bookLanguageLabel.ts";
import { BOOK_LANGUAGES } from "#core/base/language/bookLanguages.ts";
import { useT } from "#core/base/locale/translate.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import {
  BookHero,
  BookHeroCover,
  BookHeroFields,
  BookHeroInitial,
  BookHeroPhoto,
} from "#design/book-settings/BookHero.tsx";
import { BOOK_CARD_COLORS, bookCardColors } from "#design/shelf/coverArt.ts";
import { useCover } from "#screens/common/useCover.ts";
import { type SaveEdit, useAuthorField, useTitleField } from "./useBookFields.ts";

interface BookHeroEditorProps {
  book: Book;
  save: SaveEdit;
}

/** The book as it stands on the shelf: its cover, and what is written on it. */
export function BookHeroEditor({ book, save }: BookHeroEditorProps) {
  const t = useT();
  const title = useTitleField(book, save);
  const author = useAuthorField(book, save);
  return (
    <BookHero cover={<HeroCover book={book} />}>
      <BookHeroFields
        titleLabel={t("settings.book.titleField")}
        title={
          <input
            type="text"
            className="book-hero-input book-hero-input-title"
            value={title.value}
            onChange={(event) => title.onChange(event.target.value)}
            onBlur={title.onCommit}
          />
        }
        authorLabel={t("settings.book.authorField")}
        author={author.value}
        onAuthorChange={(event) => author.onChange(event.target.value)}
        onAuthorBlur={author.onCommit}
        languageLabel={t("settings.book.languageField")}
        language={book.language}
        languages={BOOK_LANGUAGES.map(({ code }) => ({ code, label: bookLanguageLabel(code, t) }))}
        onLanguageChange={(event) => void save({ language: event.target.value })}
        hint={t("settings.book.languageHint")}
      />
    </BookHero>
  );
}

function HeroCover({ book }: { book: Book }) {
  const { coverUrl, onError } = useCover(book);
  const colors = bookCardColors(book.title);
  return (
    <BookHeroCover coverSlot={BOOK_CARD_COLORS.indexOf(colors) + 1} from={colors[0]} to={colors[1]}>
      {coverUrl ? (
        <BookHeroPhoto src={coverUrl} onError={onError} />
      ) : (
        <BookHeroInitial letter={[...book.title.trim()][0] ?? "?"} />
      )}
    </BookHeroCover>
  );
}
