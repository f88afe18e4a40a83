import { useNavigate } from "react-router";
import { useT } from "#core/base/locale/translate.ts";
import { useVocabWordsStore } from "#core/study/vocabulary/useVocabWordsStore.ts";
import { IconDropdown, IconDropdownButton } from "#design/controls/IconDropdown.tsx";
import { PageToolbar } from "#design/controls/PageToolbar.tsx";
import { BOTTOM_BAR_INSET_CLASS } from "#design/pages/PageShell.tsx";
import { LoadFailed } from "../../common/LoadFailed.tsx";
import { useVocabularyBooks, type VocabularyBooks } from "../../vocabulary/useVocabularyBooks.ts";
import { reviewCtaLabel } from "../../vocabulary/vocabularyLabels.ts";
import { TIME_OPTIONS } from "../timeOptions.ts";
import "./vocabTab.css";
import { VocabTabBooks } from "./VocabTabBooks.tsx";
import { VocabTabWords } from "./VocabTabWords.tsx";

/** The words that the reader marked, by book or one by one. */
export function VocabTab() {
  const t = useT();
  const navigate = useNavigate();
  const vocabulary = useVocabularyBooks();
  const { books, allBooks, total, totalEntries, search, isUnknown, retry } = vocabulary;
  const view = useVocabWordsStore((state) => state.view);
  const isFirstLoad = vocabulary.loading && books.length === 0;
  return (
    <main className={`el-screen ${BOTTOM_BAR_INSET_CLASS}`} data-instance="vocab-body">
      <h2 className="sr-only">{t("home.tabs.vocab")}</h2>
      <PageToolbar
        count={!isUnknown && t("vocab.booksWithWords", { books: total, count: totalEntries })}
        countLoading={isFirstLoad}
        search={{
          value: search.value,
          onChange: search.set,
          placeholder: t("home.searchVocabPlaceholder"),
          testId: "vocab-search",
        }}
        action={{
          label: isFirstLoad || isUnknown ? t("review.startReviewShort") : reviewCtaLabel(allBooks, t),
          onClick: () => navigate("/review"),
          testId: "vocab-review-cta",
        }}
      >
        <VocabTabFilters vocabulary={vocabulary} />
      </PageToolbar>
      <hr className="home-rule" />
      {isUnknown ? (
        <LoadFailed onRetry={retry} />
      ) : view === "words" ? (
        <VocabTabWords vocabulary={vocabulary} />
      ) : (
        <VocabTabBooks vocabulary={vocabulary} />
      )}
    </main>
  );
}

function VocabTabFilters({ vocabulary: { languageCounts, lang, time } }: { vocabulary: VocabularyBooks }) {
  const t = useT();
  const view = useVocabWordsStore((state) => state.view);
  const { setView } = useVocabWordsStore.getState();
  const languages = languageCounts.map(({ language }) => ({ value: language, label: language.toUpperCase() }));
  return (
    <>
      <IconDropdownButton
        testId="vocab-view"
        label={t(view === "words" ? "vocab.viewByWord" : "vocab.viewByBook")}
        icon={view === "words" ? "list" : "layout-grid"}
        onToggle={() => setView(view === "words" ? "books" : "words")}
      />
      <IconDropdown
        testId="vocab-filter-lang"
        icon="globe"
        label={t("home.allLanguages")}
        options={[{ value: "all", label: t("home.tabs.filterAll") }, ...languages]}
        value={lang.value}
        onChange={lang.set}
      />
      <IconDropdown
        testId="vocab-filter-time"
        icon="clock"
        label={t("home.tabs.timeAll")}
        options={TIME_OPTIONS.map(({ value, label }) => ({ value, label: t(label) }))}
        value={time.value}
        onChange={time.set}
      />
    </>
  );
}
