import { useEffect, useState } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";

export interface Loaded<Answer> {
  /** The latest answer, which stays while another one is on its way. */
  answer: Answer | undefined;
  loading: boolean;
  hasFailed: boolean;
  retry: () => void;
}

/**
 * The answer to a question, asked anew whenever the question changes. Only the newest one is answered. `name` begins the
 * log line of a failure.
 */
export function useLoaded<Question, Answer>(
  name: string,
  load: (question: Question) => Promise<Answer>,
  question: Question,
): Loaded<Answer> {
  const asked = JSON.stringify(question);
  const [attempt, setAttempt] = useState(0);
  const key = `${attempt} ${asked}`;
  /** What came of the latest question that is answered, and the last answer. */
  const [last, setLast] = useState<{ key?: string; answer?: Answer; hasFailed?: boolean }>({});
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another question is asked, whoever answers it
  useEffect(() => {
    let isCurrent = true;
    load(JSON.parse(asked)).then(
      (answer) => isCurrent && setLast({ key, answer }),
      (error) => {
        clientLogger.report.error(`${name} failed`, error);
        if (isCurrent) setLast(({ answer }) => ({ key, answer, hasFailed: true }));
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [key]);
  const loading = last.key !== key;
  return {
    answer: last.answer,
    loading,
    hasFailed: !loading && last.hasFailed === true,
    retry: () => setAttempt((count) => count + 1),
  };
}
