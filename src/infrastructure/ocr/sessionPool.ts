/** Spreads calls over items that each do one thing at a time; when all are busy, calls wait for their turn. */
export function sessionPool<Item, Args extends unknown[], Result>(
  items: readonly Item[],
  work: (item: Item, ...args: Args) => Promise<Result>,
): (...args: Args) => Promise<Result> {
  const free = [...items];
  const waiting: ((item: Item) => void)[] = [];
  return async (...args) => {
    const item = free.pop() ?? (await new Promise<Item>((resolve) => waiting.push(resolve)));
    try {
      return await work(item, ...args);
    } finally {
      const next = waiting.shift();
      if (next) next(item);
      else free.push(item);
    }
  };
}
