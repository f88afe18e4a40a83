import type { TocDraftEntry } from "#core/text/chapters/tocResolution.ts";

const DEEPEST_LEVEL = 3;

/** Moves a chapter by some levels, at most to one below the chapter before it. Detected chapters don't move. */
export function nestTocEntry(draft: readonly TocDraftEntry[], key: string, delta: number): TocDraftEntry[] {
  const sorted = inTextOrder(draft);
  const at = sorted.findIndex((entry) => entry.key === key);
  const entry = sorted[at];
  if (!entry || entry.auto) return [...draft];
  const allowed = Math.min(DEEPEST_LEVEL, (sorted[at - 1]?.level ?? 0) + 1);
  const level = Math.min(Math.max(1, entry.level + delta), allowed);
  return draft.map((it) => (it === entry ? { ...it, level } : it));
}

export function inTextOrder(draft: readonly TocDraftEntry[]): TocDraftEntry[] {
  return draft.toSorted((a, b) => a.rawStart - b.rawStart);
}

export interface TocDraftSummary {
  added: number;
  hidden: number;
  edited: number;
}

/** Counts the changes that would be saved. */
export function tocDraftSummary(base: readonly TocDraftEntry[], draft: readonly TocDraftEntry[]): TocDraftSummary {
  const before = new Map(base.map((entry) => [entry.key, entry]));
  const kept = draft.flatMap((now) => {
    const was = before.get(now.key);
    return was ? [{ was, now }] : [];
  });
  return {
    added: draft.length - kept.length,
    hidden: base.length - kept.length + kept.filter(({ was, now }) => now.hidden && !was.hidden).length,
    edited: kept.filter(({ was, now }) => isEdited(was, now)).length,
  };
}

export function isEdited(was: TocDraftEntry, now: TocDraftEntry): boolean {
  return now.title !== was.title || now.level !== was.level;
}
