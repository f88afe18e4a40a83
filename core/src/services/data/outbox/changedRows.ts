/**
 * The ids of the rows that differ between two readings: they may have been changed and sent while a slow list was on
 * its way.
 */
export function changedRows(before: readonly { id: string }[], now: readonly { id: string }[]): string[] {
  const rowsBefore = new Map(before.map((row) => [row.id, JSON.stringify(row)]));
  return now.filter((row) => rowsBefore.get(row.id) !== JSON.stringify(row)).map(({ id }) => id);
}
