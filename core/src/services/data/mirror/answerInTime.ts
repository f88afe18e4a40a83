import { loadSqliteHost } from "../sqlite/loadSqliteHost.ts";

/** How long a reader waits for the backend where this computer can answer too, or keep a write until later. */
export const PATIENCE_MS = 3000;

/**
 * The backend's answer, or the mirror's when the backend fails or takes too long. What `fromBackend` writes into the
 * mirror still arrives later. Where the mirror has nothing (undefined), the backend's answer or failure counts.
 * `fromMirror` gets the failure, or undefined for an answer that is merely late, which `onLateAnswer` gets when it comes.
 */
export async function answerInTime<Answer>(
  fromBackend: Promise<Answer>,
  fromMirror: (failure: unknown) => Promise<Answer | undefined>,
  onLateAnswer: (answer: Answer) => void = () => {},
): Promise<Answer> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const isLate = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, PATIENCE_MS);
  });
  const inTime = await Promise.race([
    fromBackend.then(
      (answer) => ({ answer }),
      (failure: unknown) => ({ failure }),
    ),
    isLate,
  ]);
  clearTimeout(timer);
  if (inTime && "answer" in inTime) return inTime.answer;
  const mirrored = await fromMirror(inTime?.failure);
  if (mirrored === undefined) return fromBackend;
  fromBackend.then(onLateAnswer, () => {
    // The caller has the mirror's answer by now.
  });
  return mirrored;
}

/**
 * Calls `tell` when nothing has come from the backend for `PATIENCE_MS`. A long answer may take longer, as long as
 * parts of it arrive.
 */
export function createSilenceWatch(tell: () => void) {
  let heardAt = performance.now();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const listen = () => {
    const left = heardAt + PATIENCE_MS - performance.now();
    if (left > 0) timer = setTimeout(listen, left);
    else tell();
  };
  return {
    begin: listen,
    end: () => clearTimeout(timer),
    noteProgress() {
      heardAt = performance.now();
    },
  };
}

/**
 * `answerInTime` for a list of records that belong to a cloud book. Until the book was opened here, the mirror's list
 * may be incomplete, so it counts only when the backend fails.
 */
export function listInTime<List>(
  bookId: string,
  fromBackend: Promise<List>,
  fromMirror: (failure: unknown) => Promise<List>,
): Promise<List> {
  return answerInTime(fromBackend, async (failure) =>
    failure || (await isBookMirrored(bookId)) ? fromMirror(failure) : undefined,
  );
}

async function isBookMirrored(bookId: string): Promise<boolean> {
  const host = await loadSqliteHost();
  return (await host.queryAll("SELECT 1 FROM hybrid_books WHERE id = ?", [bookId])).length > 0;
}
