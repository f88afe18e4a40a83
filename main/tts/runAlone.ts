/** What work is about: an audiobook, or everything of a voice or a book. */
export interface AudioKey {
  bookId?: string;
  voiceId?: string;
  contentHash?: string;
}

interface Task {
  key: AudioKey;
  controller: AbortController;
  ended: Promise<unknown>;
}

const running = new Set<Task>();

/**
 * Does work on the files of an audiobook, or of a voice, when nobody else is at them: what still runs there is cancelled
 * first and has to end, or it would bring back files that were deleted.
 */
export async function runAlone<Result>(key: AudioKey, work: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
  const earlier = cancelWork(key);
  const controller = new AbortController();
  const ended = earlier.then(() => work(controller.signal));
  const task: Task = { key, controller, ended };
  running.add(task);
  try {
    return await ended;
  } finally {
    running.delete(task);
  }
}

/** Cancels the work on some audio, and resolves when it has ended. */
export async function cancelWork(key: AudioKey): Promise<void> {
  const tasks = [...running].filter((task) => overlap(task.key, key));
  for (const { controller } of tasks) controller.abort();
  await Promise.allSettled(tasks.map(({ ended }) => ended));
}

function overlap(one: AudioKey, other: AudioKey): boolean {
  const names = ["bookId", "voiceId", "contentHash"] as const;
  return names.every((name) => one[name] === undefined || other[name] === undefined || one[name] === other[name]);
}
