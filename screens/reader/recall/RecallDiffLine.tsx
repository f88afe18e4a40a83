import { isSameWord } from "#core/base/language/words.ts";
import { useT } from "#core/base/locale/translate.ts";
import { useRecallStore } from "#core/reader/recall/useRecallStore.ts";
import { charDiff } from "#core/study/lookup/charDiff.ts";
import { RecallDiff } from "#design/ink/RecallDiff.tsx";
import { distanceText } from "./distanceText.ts";

/** On the card of a word: what was written for it in recall. */
export function RecallDiffLine({ word }: { word: string }) {
  const t = useT();
  const looking = useRecallStore((state) => state.bookId !== null && state.looking);
  if (!looking || !isSameWord(looking.word, word)) return null;
  const { chars, distance } = charDiff(looking.word, looking.mine);
  return (
    <RecallDiff
      label={t("reader.recall.youWrote")}
      chars={chars}
      distance={distanceText(distance, t)}
      exact={distance === 0}
    />
  );
}
