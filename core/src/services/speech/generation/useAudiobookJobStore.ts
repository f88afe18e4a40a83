import { create } from "zustand";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { messageOf } from "#core/base/logging/messageOf.ts";
import { isDiskFull } from "#core/base/storage/isDiskFull.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";
import { useDamagedVoicesStore } from "../useDamagedVoicesStore.ts";
import { startGenerate } from "./startGenerate.ts";

export type PrebakePhase = "generating" | "paused" | "error";

export interface PrebakeJob {
  bookId: string;
  voiceId: string;
  phase: PrebakePhase;
  /** The job has failed because the disk is full. */
  isDiskFull?: boolean;
  /** How many sentences are done, of `total`. */
  done: number;
  total: number;
  /** The chapter that is being spoken, as `sentence` is; both are empty until the first one begins. */
  chapter: string;
  sentence: string;
  /** How many chapters the audiobook has by now. */
  baked: number;
}

interface AudiobookJobState {
  /** The jobs by book id. A book that no audio is being made for has none. */
  jobs: Record<string, PrebakeJob>;
  /**
   * Takes the place of the book's running job. `bakedCount` is the number of chapters that the audiobook has already;
   * `onChapter` is called whenever it has changed, also at the end.
   */
  start(bookId: string, voiceId: string, bakedCount: number, onChapter?: () => void, onDone?: () => void): void;
  /** Stops the job, which keeps what it has made and can be started again. */
  pause(bookId: string): void;
  cancel(bookId: string): void;
}

interface Run {
  controller: AbortController;
  /** The user has stopped the job, so its end is no failure. */
  stopped: boolean;
  ended: Promise<void>;
}

const runs = new Map<string, Run>();

/** The audiobooks that are being made, one at a time for each book. */
export const useAudiobookJobStore = create<AudiobookJobState>((set) => {
  const update = (bookId: string, change: (job: PrebakeJob) => Partial<PrebakeJob>) =>
    set(({ jobs }) => {
      const job = jobs[bookId];
      return job ? { jobs: { ...jobs, [bookId]: { ...job, ...change(job) } } } : {};
    });
  const remove = (bookId: string) => set(({ jobs: { [bookId]: _removed, ...jobs } }) => ({ jobs }));
  const stop = (bookId: string) => {
    const run = runs.get(bookId);
    if (!run) return;
    run.stopped = true;
    run.controller.abort();
  };

  const runAudiobookJob = async (
    { bookId, voiceId }: PrebakeJob,
    run: Run,
    onChapter: () => void,
    onDone: () => void,
  ): Promise<void> => {
    // Once another job has taken its place, this one has nothing more to say.
    const isCurrent = () => runs.get(bookId) === run;
    const changeJob: typeof update = (id, change) => isCurrent() && update(id, change);
    try {
      await startGenerate(
        bookId,
        voiceId,
        {
          onProgress: ({ done, total, chapter, sentence }) =>
            changeJob(bookId, (job) => ({
              done,
              total,
              // The last report names neither: what was spoken last stays.
              chapter: chapter || job.chapter,
              sentence: sentence || job.sentence,
            })),
          onChapter() {
            changeJob(bookId, ({ baked }) => ({ baked: baked + 1 }));
            onChapter();
          },
        },
        run.controller.signal,
      );
      if (!isCurrent()) return;
      onChapter();
      onDone();
      remove(bookId);
    } catch (error) {
      if (!run.controller.signal.aborted) await useDamagedVoicesStore.getState().check(voiceId);
      if (!isCurrent()) return;
      onChapter();
      if (run.stopped) {
        clientLogger.info("[tts] generation aborted", { bookId, voiceId });
      } else {
        clientLogger.info("[tts] generation ended", { bookId, voiceId, err: messageOf(error) });
        update(bookId, () => ({ phase: "error", isDiskFull: isDiskFull(error) }));
      }
    } finally {
      if (isCurrent()) runs.delete(bookId);
    }
  };

  return {
    jobs: {},
    start(bookId, voiceId, bakedCount, onChapter = () => {}, onDone = () => {}) {
      const earlier = runs.get(bookId);
      earlier?.controller.abort();
      const job: PrebakeJob = {
        bookId,
        voiceId,
        phase: "generating",
        done: 0,
        total: 0,
        chapter: "",
        sentence: "",
        baked: bakedCount,
      };
      const run: Run = { controller: new AbortController(), stopped: false, ended: Promise.resolve() };
      runs.set(bookId, run);
      set(({ jobs }) => ({ jobs: { ...jobs, [bookId]: job } }));
      run.ended = runAudiobookJob(job, run, onChapter, onDone).then(() => earlier?.ended);
    },
    pause(bookId) {
      stop(bookId);
      update(bookId, () => ({ phase: "paused" }));
    },
    cancel(bookId) {
      stop(bookId);
      remove(bookId);
    },
  };
});

/** Cancels a book's job and resolves when it writes no more. */
export async function endAudiobookJob(bookId: string): Promise<void> {
  const run = runs.get(bookId);
  useAudiobookJobStore.getState().cancel(bookId);
  await run?.ended;
}

onPersonLeaves({
  forget() {
    const { jobs, cancel } = useAudiobookJobStore.getState();
    for (const bookId of Object.keys(jobs)) cancel(bookId);
  },
});
