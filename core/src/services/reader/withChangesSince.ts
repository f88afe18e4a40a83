/**
 * Merges a list that was asked for when `before` was known. Whatever was added, changed or removed here since then
 * stays as it is.
 */
export function withChangesSince<Item extends { id: string }>(
  before: readonly Item[],
  answer: readonly Item[],
  now: readonly Item[],
): Item[] {
  const itemBefore = new Map(before.map((item) => [item.id, item]));
  const itemNow = new Map(now.map((item) => [item.id, item]));
  const isUntouched = ({ id }: Item) => itemBefore.get(id) === itemNow.get(id);
  return [...answer.filter(isUntouched), ...now.filter((item) => !isUntouched(item))];
}
