import { useEffect, useMemo } from "react";
import { useNavigate } from "react-router";
import { useT } from "#core/base/locale/translate.ts";
import { filterVocabulary } from "#core/data/vocabulary/filterVocabulary.ts";
import { useVocabWordsStore } from "#core/study/vocabulary/useVocabWordsStore.ts";
import { vocabularyBookPath } from "../../common/addresses.ts";
import type { VocabularyBooks } from "../../vocabulary/useVocabularyBooks.ts";
import { VocabularyDrawerList } from "../../vocabulary/VocabularyDrawerList.tsx";

export function VocabTabWords({ vocabulary: { search, lang, time } }: { vocabulary: VocabularyBooks }) {
  const t = useT();
  const navigate = useNavigate();
  const { entries, loading, remove } = useVocabWordsStore();
  useEffect(() => {
    const store = useVocabWordsStore.getState();
    // The press that switched to the words loads them already.
    if (!store.loading) void store.load();
  }, []);
  const shown = useMemo(
    () => filterVocabulary(entries, { q: search.committed, lang: lang.value, time: time.value }),
    [entries, search.committed, lang.value, time.value],
  );
  return (
    <VocabularyDrawerList
      loading={loading && shown.length === 0}
      entries={shown}
      source={({ bookTitle }) => (bookTitle ? { label: bookTitle } : { label: t("vocab.bookDeleted"), gone: true })}
      onOpen={({ bookId }) => bookId && navigate(vocabularyBookPath(bookId))}
      onDelete={(id) => void remove(id)}
    />
  );
}
