import { useEffect, useState } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";

export interface Loaded<Answer> {
  /** The last one, while another is on its way. */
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
  const [answer, setAnswer] = useState<Answer>();
  const [state, setState] = useState<"loading" | "loaded" | "failed">("loading");
  const [attempt, setAttempt] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt asks again
  useEffect(() => {
    let isCurrent = true;
    setState("loading");
    load(JSON.parse(asked)).then(
      (loaded) => {
        if (!isCurrent) return;
        setAnswer(loaded);
        setState("loaded");
      },
      (error) => {
        clientLogger.report.error(`${name} failed`, error);
        if (isCurrent) setState("failed");
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [asked, attempt]);
  return {
    answer,
    loading: state === "loading",
    hasFailed: state === "failed",
    retry: () => setAttempt((count) => count + 1),
  };
}
