import { useT } from "#core/base/locale/translate.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { MarginVocabList } from "#design/words/MarginVocabList.tsx";
import { usePageVocabulary } from "../page-text/usePageVocabulary.ts";
import { useRecallCoveredWord } from "../recall/useRecallCoveredWord.ts";

/** The meanings of the page's marked words, where there is room beside the text. */
export function MarginGlossary() {
  const t = useT();
  const { entries } = usePageVocabulary();
  const isCovered = useRecallCoveredWord();
  const language = useReaderStore((state) => state.book?.language);
  const rows = entries.map((entry, at) => ({
    n: String(at + 1),
    word: entry.baseForm || entry.word,
    gloss: entry.meaning,
    covered: isCovered(entry),
  }));
  return (
    rows.length > 0 && (
      <div className="el-margin-vocab">
        <MarginVocabList label={t("reader.marginLabel")} rows={rows} language={language} />
      </div>
    )
  );
}
