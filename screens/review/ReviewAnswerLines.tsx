import { isSameWord } from "#core/base/language/words.ts";

/** What was typed, and under it what it should have been. The reader grades it. */
export function ReviewAnswerLines({ answer, expected }: { answer: string; expected: string }) {
  const isCorrect = isSameWord(answer, expected);
  return (
    <div className="review-answer">
      <p className="review-answer-typed" data-correct={isCorrect ? "true" : undefined}>
        {answer.trim() || "—"}
      </p>
      {!isCorrect && <p className="review-answer-expected">{expected}</p>}
    </div>
  );
}
