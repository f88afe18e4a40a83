const KILOBYTE = 1024;
const MEGABYTE = KILOBYTE * 1024;

/** The size of a voice or an audiobook. */
export function formatBytes(bytes: number): string {
  if (bytes < KILOBYTE) return `${bytes} B`;
  if (bytes < MEGABYTE) return `${(bytes / KILOBYTE).toFixed(1)} KB`;
  return `${Math.round(bytes / MEGABYTE)} MB`;
}
