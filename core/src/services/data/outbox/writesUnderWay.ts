const underWay = new Set<Promise<unknown>>();

/**
 * Notes a write that asks the backend before it is stored. Until it has an answer or waits in the outbox, its session
 * must not end.
 */
export function untilKept<Result>(write: Promise<Result>): Promise<Result> {
  underWay.add(write);
  const end = () => underWay.delete(write);
  write.then(end, end);
  return write;
}

/** Resolves once everything that was written so far has arrived, or waits in the outbox. */
export async function writesAreKept(): Promise<void> {
  await Promise.allSettled(underWay);
}
