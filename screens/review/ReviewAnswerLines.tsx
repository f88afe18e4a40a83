/*
 * Compares the typed answer with the expected word, announces the verdict and shows the correction
 * only where it is needed.
 */
import { isSameWord } from "#core/base/language/words.ts";
import { useDesktopT } from "#core/base/locale/translate.ts";
import { useAnnounced } from "#design/interaction/announce.ts";

/** What was typed, and under it what it should have been. The reader grades it. */
interface ReviewAnswerLinesProps {
  answer: string;
  expected: string;
  language: string;
}

export function ReviewAnswerLines({ answer, expected, language }: ReviewAnswerLinesProps) {
  const t = useDesktopT();
  // Case and outer spaces are forgiven: " Gehen" passes for "gehen", while "ging" gets "gehen"
  // under it. A blank answer shows a dash.
  const isCorrect = isSameWord(answer, expected);
  useAnnounced(isCorrect ? t("said.right") : `${t("said.wrong")}: ${expected}`);
  return (
    <div className="review-answer" lang={language}>
      <p className="review-answer-typed" data-correct={isCorrect ? "true" : undefined}>
        {answer.trim() || "—"}
      </p>
      {!isCorrect && <p>{expected}</p>}
    </div>
  );
}
