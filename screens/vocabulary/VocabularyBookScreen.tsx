import { useState } from "react";
import { useParams } from "react-router";
import { analytics } from "#core/base/analytics/analytics.ts";
import { VocabPrint } from "#core/base/analytics/analyticsEvents.ts";
import { bookLanguageLabel } from "#core/base/language/bookLanguageLabel.ts";
import { useT } from "#core/base/locale/translate.ts";
import { useUrlPage } from "#core/base/registry/urlLocation.ts";
import { FolioPager } from "#design/controls/FolioPager.tsx";
import { BookVocabTitle } from "#design/review/BookVocabTitle.tsx";
import { ShelfSkeletonList } from "#design/shelf/BookshelfLoading.tsx";
import { useKeptAddress } from "../common/addressAsLeft.ts";
import { useExistingPage } from "../common/Pager.tsx";
import { homeTabAsLeft } from "../top-bar/homeTabs.ts";
import { PosSection } from "./PosSection.tsx";
import { useSpellDrill } from "./useSpellDrill.ts";
import { useVocabDrill } from "./useVocabDrill.ts";
import "./vocabulary.css";
import { VocabularyFrame } from "./VocabularyFrame.tsx";

const WORDS_PER_PAGE = 20;
/** How long printing waits, since the tables of the verbs need a moment to open. */
const PRINT_DELAY_MS = 100;

export function VocabularyBookScreen() {
  const { bookId = "" } = useParams();
  return (
    <VocabularyFrame>
      <BookWords key={bookId} bookId={bookId} />
    </VocabularyFrame>
  );
}

/** The words of one book, and drills for them. */
function BookWords({ bookId }: { bookId: string }) {
  const t = useT();
  useKeptAddress();
  const { page, pageSize, go } = useUrlPage(WORDS_PER_PAGE);
  const words = useVocabDrill(bookId, page, pageSize);
  const drill = useSpellDrill();
  /** The verbs whose tables are open. */
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  const { entries, total, title, language } = words;

  useExistingPage(page, total, pageSize, go);

  const print = () => {
    const verbs = entries.filter(({ posCategory, verbTable }) => posCategory === "verb" && verbTable);
    setExpanded(new Set(verbs.map(({ id }) => id)));
    analytics.track(VocabPrint);
    setTimeout(() => window.print(), PRINT_DELAY_MS);
  };
  if (words.loading && entries.length === 0) return <ShelfSkeletonList />;
  const count = t("vocab.count", { count: words.count });
  return (
    <div className="vocab-book">
      <BookVocabTitle
        backHref={homeTabAsLeft("vocab")}
        title={title}
        language={language}
        meta={language ? `${bookLanguageLabel(language, t)} · ${count}` : count}
        reviewLabel={total > 0 ? t("review.startReview") : undefined}
        reviewHref={`/review?bookId=${encodeURIComponent(bookId)}`}
        printLabel={total > 0 ? t("vocab.print") : undefined}
        onPrint={print}
      />
      {total === 0 && <p className="vocab-book-empty">{t("vocab.empty")}</p>}
      {words.grouped.map(([pos, ofKind]) => (
        <PosSection
          key={pos}
          pos={pos}
          entries={ofKind}
          drill={drill}
          expanded={expanded}
          onToggleVerb={(id) => setExpanded(new Set(expanded.has(id) ? [] : [id]))}
          onDelete={words.handleDelete}
        />
      ))}
      <FolioPager
        page={page}
        totalPages={Math.max(1, Math.ceil(total / pageSize))}
        onPrev={() => go(page - 1)}
        onNext={() => go(page + 1)}
        prevLabel={t("common.prev")}
        nextLabel={t("common.next")}
      />
    </div>
  );
}
