import { useT } from "#core/base/locale/translate.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import type { Note } from "#core/data/backend/records/notes.ts";
import { Ornaments } from "#design/foundations/Ornaments.tsx";
import { useCover } from "#screens/common/useCover.ts";
import "./shareCard.css";
import { cardDate, romanNumeral, truncateText, withCapitalLead } from "./shareCardText.ts";

const SHARE_CARD_MAX_BODY_CHARS = 2000;
const SHARE_CARD_QUOTE_MAX_CHARS = 240;
const SHARE_CARD_LINE_MAX_CHARS = 60;

export const SHARE_CARD_VARIANTS = ["cover", "text"] as const;
export type ShareCardVariant = (typeof SHARE_CARD_VARIANTS)[number];

interface ShareCardProps {
  note: Note;
  book: Book | null;
  variant: ShareCardVariant;
}

/** A note as the page of a small magazine. */
export function ShareCard({ note, book, variant }: ShareCardProps) {
  const t = useT();
  const date = cardDate(note.createdAt);
  const title = truncateText(book?.title, SHARE_CARD_LINE_MAX_CHARS);
  const author = truncateText(book?.author, SHARE_CARD_LINE_MAX_CHARS);
  const { coverUrl, onError } = useCover(variant === "cover" ? book : null);
  const reflectionTitle = truncateText(note.title.trim(), SHARE_CARD_LINE_MAX_CHARS);
  const reflection = truncateText(note.note, SHARE_CARD_MAX_BODY_CHARS);
  return (
    // Light paper, wherever it is looked at.
    <article data-testid="share-card" className="share-card" data-island="">
      <p className="share-card-issue">
        №&thinsp;{romanNumeral(note.page)} · {date}
      </p>
      {coverUrl ? (
        <header className="share-card-masthead" data-cover="">
          <img className="share-card-cover" src={coverUrl} alt="" crossOrigin="anonymous" onError={onError} />
          <div>
            <p className="share-card-kicker">{t("notes.shareCard.fromBook")}</p>
            <p className="share-card-title" lang={book?.language}>
              {title}
            </p>
            <p className="share-card-author">{author}</p>
          </div>
        </header>
      ) : (
        <header className="share-card-masthead">
          <p className="share-card-title" lang={book?.language}>
            {title}
          </p>
          <p className="share-card-author">{author}</p>
        </header>
      )}
      <Break />
      <blockquote className="share-card-quote" lang={book?.language}>
        “{withCapitalLead(truncateText(note.highlightedText, SHARE_CARD_QUOTE_MAX_CHARS))}”
      </blockquote>
      <Break />
      <section className="share-card-reflection">
        <p className="share-card-kicker">{t("notes.shareCard.aReflection")}</p>
        {reflectionTitle && <p className="share-card-reflection-title">{reflectionTitle}</p>}
        {reflection && <p className="share-card-reflection-body">{reflection}</p>}
      </section>
      <footer data-testid="share-card-footer" className="share-card-footer">
        <span>
          Folio {note.page} · {date}
        </span>
        <span className="share-card-wordmark">Corvane</span>
      </footer>
    </article>
  );
}

function Break() {
  return (
    <div className="share-card-break">
      <Ornaments size="16" />
    </div>
  );
}
