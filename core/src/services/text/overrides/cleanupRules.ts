/** What the correction of a paragraph offers at one click, in the order it is shown. */
export const QUICK_FIXES = [
  { kind: "joinHyphen", labelKey: "reader.fixJoinHyphen" },
  { kind: "strayPageNumber", labelKey: "reader.fixStrayPageNumber" },
  { kind: "straightenQuotes", labelKey: "reader.fixStraightenQuotes" },
  { kind: "collapseSpaces", labelKey: "reader.fixCollapseSpaces" },
  { kind: "undo", labelKey: "reader.fixUndo" },
] as const;

export type QuickFixKind = (typeof QUICK_FIXES)[number]["kind"];

/** "undo" has no rule: the editor puts the text back that stood there before the first correction. */
const CLEANUP_RULES: Record<Exclude<QuickFixKind, "undo">, { pattern: RegExp; replacement: string }> = {
  joinHyphen: { pattern: /(\p{L})-\n(\p{L})/gu, replacement: "$1$2" },
  strayPageNumber: { pattern: / \d{1,4}(?=\s|$)/g, replacement: "" },
  straightenQuotes: { pattern: /[“”„‟«»]/g, replacement: '"' },
  collapseSpaces: { pattern: / {2,}/g, replacement: " " },
};

/** How many places a fix would change; undefined for "undo". */
export function countRuleMatches(text: string, kind: QuickFixKind): number | undefined {
  return kind === "undo" ? undefined : (text.match(CLEANUP_RULES[kind].pattern)?.length ?? 0);
}

export function applyCleanupRule(text: string, kind: QuickFixKind): string {
  if (kind === "undo") return text;
  const { pattern, replacement } = CLEANUP_RULES[kind];
  return text.replace(pattern, replacement);
}

/** How many different words of a text are in the user's vocabulary. */
export function countKnownWords(text: string, markedWords: ReadonlyMap<string, unknown>): number {
  const words = new Set(text.toLowerCase().match(/\p{L}+/gu));
  return [...words].filter((word) => markedWords.has(word)).length;
}
