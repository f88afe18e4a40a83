export interface MatchOffset {
  /** Where the match begins, in UTF-16 units of the snippet. */
  start: number;
  length: number;
}

export interface SnippetRun {
  text: string;
  hit: boolean;
}

/** Cuts a snippet into what matched and what stands between. The offsets ascend and don't overlap. */
export function splitMatches(snippet: string, offsets: readonly MatchOffset[] = []): SnippetRun[] {
  const runs: SnippetRun[] = [];
  let cursor = 0;
  for (const { start, length } of offsets) {
    runs.push({ text: snippet.slice(cursor, start), hit: false });
    cursor = start + length;
    runs.push({ text: snippet.slice(start, cursor), hit: true });
  }
  runs.push({ text: snippet.slice(cursor), hit: false });
  return runs.filter(({ text }) => text !== "");
}
