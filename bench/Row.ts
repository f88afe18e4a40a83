/** One line of the speed table. */
export interface Row {
  name: string;
  value: number;
  unit: "ms" | "MB";
  /** The most that the value should be, in the same unit. */
  aim?: number;
  /** What the value is measured against in the same run. */
  besides?: string;
}

export function median(values: readonly number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
}
