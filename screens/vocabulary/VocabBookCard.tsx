import { bookLanguageLabel } from "#core/base/language/bookLanguageLabel.ts";
import { useT } from "#core/base/locale/translate.ts";
import type { VocabularyBookSummary } from "#core/data/backend/records/vocabulary.ts";
import { cssVars, flagAttr } from "#design/foundations/markup.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { useDeviceForm } from "#design/foundations/sizeClass.ts";
import { useHover } from "#design/interaction/useHover.ts";
import { useInAppLink } from "#design/interaction/useInAppLink.ts";
import { CardWash } from "#design/review/CardWash.tsx";
import { coverPaletteColor, isHexColor, shadeOf, titleHash } from "#design/shelf/coverArt.ts";
import { vocabularyBookPath } from "../common/addresses.ts";
import { knownPercent } from "./vocabularyLabels.ts";
import "./vocabBookCard.css";

/** A book as a source of words. One that was deleted leads nowhere. */
export function VocabBookCard({ book }: { book: VocabularyBookSummary }) {
  const t = useT();
  const { hovered, hoverHandlers } = useHover();
  const title = book.bookTitle ?? t("vocab.bookDeleted");
  const hue = isHexColor(book.color) ? book.color : coverPaletteColor(title);
  const link = useInAppLink(vocabularyBookPath(book.bookId ?? ""));
  const frame = {
    "data-testid": "vocab-book-card",
    className: "vocab-card",
    "data-paper": usePaper(),
    "data-size": useDeviceForm(),
    "data-hovered": flagAttr(hovered),
    ...hoverHandlers,
  };
  const body = (
    <>
      <VocabCardArt title={title} hue={hue} hovered={hovered} />
      <VocabCardInfo book={book} title={title} hue={hue} />
    </>
  );
  if (!book.bookId) return <div {...frame}>{body}</div>;
  return (
    <a {...frame} {...link}>
      {body}
    </a>
  );
}

function VocabCardArt({ title, hue, hovered }: { title: string; hue: string; hovered: boolean }) {
  const hash = titleHash(title);
  return (
    <CardWash
      hue={hue}
      hue2={shadeOf(hue, 1.2)}
      x={30 + (hash % 25)}
      y={16 + (hash % 31)}
      hovered={hovered}
      paper={usePaper()}
    />
  );
}

function VocabCardInfo({ book, title, hue }: { book: VocabularyBookSummary; title: string; hue: string }) {
  const t = useT();
  const { count, due, language } = book;
  const known = knownPercent(book);
  return (
    <span className="vocab-card-info">
      <span className="vocab-card-top">
        <span>{language && bookLanguageLabel(language, t)}</span>
        {known !== undefined && (
          <span className="vocab-card-due" data-due={flagAttr(due > 0)}>
            {due > 0 ? t("vocab.dueCount", { count: due }) : t("vocab.caughtUp")}
          </span>
        )}
      </span>
      <span className="vocab-card-title" title={title} lang={book.bookTitle ? language : undefined}>
        {title}
      </span>
      <span
        className="vocab-card-meta"
        style={cssVars({ "--vbc-known": `${known ?? 0}%`, "--vbc-bar": shadeOf(hue, 0.72) })}
      >
        <span className="vocab-card-count">
          {t("vocab.count", { count })}
          {known !== undefined && ` · ${known}%`}
        </span>
        <span className="vocab-card-bar" />
      </span>
    </span>
  );
}
