/** The share in percent, as a whole number; 0 when there is nothing to do. */
export function percentOf(done: number, total: number): number {
  return total > 0 ? Math.round((done / total) * 100) : 0;
}
