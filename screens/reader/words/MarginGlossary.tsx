import { useT } from "#core/base/locale/translate.ts";
import { MarginVocabList } from "#design/words/MarginVocabList.tsx";
import { usePageVocabulary } from "../page-text/usePageVocabulary.ts";

/** The meanings of the page's marked words, where there is room beside the text. */
export function MarginGlossary() {
  const t = useT();
  const { entries } = usePageVocabulary();
  const rows = entries.map(({ baseForm, word, meaning }, at) => ({
    n: String(at + 1),
    word: baseForm || word,
    gloss: meaning,
  }));
  return (
    rows.length > 0 && (
      <div className="el-margin-vocab">
        <MarginVocabList label={t("reader.marginLabel")} rows={rows} />
      </div>
    )
  );
}
