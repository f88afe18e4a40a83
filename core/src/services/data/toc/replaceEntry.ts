import { ManualTocApi } from "../backend/ManualTocApi.ts";
import { onlyOnce } from "../backend/onlyOnce.ts";
import type { ManualTocCreateInput, ManualTocEntry } from "../backend/records/notes.ts";
import { watchSession } from "../mirror/owner.ts";
import { unlessGone } from "../outbox/failures.ts";
import { mergeEdits } from "../outbox/mergeEdits.ts";

/** The place of an entry, which identifies it, since its id changes with each change of the entry. */
export type Place = Pick<ManualTocEntry, "rawStart" | "kind">;

export interface EntryChange {
  /** The entry as it shall be. */
  input: ManualTocCreateInput;
  /** The entry as it was before the change. Without it, all fields of `input` count as changed. */
  seen?: ManualTocEntry;
}

const FIELDS = ["title", "level", "hidden"] as const;
type Field = (typeof FIELDS)[number];

/**
 * Changes the entry at a place, and gives the entry that is there afterwards. The backend can't change entries, and two
 * computers may change one at the same time: so a new entry, made from the latest one, takes the place of all before
 * it.
 */
export async function replaceEntry(
  { input, seen }: EntryChange,
  requestId: string,
): Promise<ManualTocEntry | undefined> {
  const wanted = { ...input, hidden: input.hidden ?? false };
  const edited = FIELDS.filter((field) => seen?.[field] !== wanted[field]);
  const checkSession = watchSession();
  const own = new Set<string>();
  let there = await listPlace(input);
  for (let round = 1; ; round++) {
    const latest = there.findLast(({ id }) => !own.has(id)) ?? there.at(-1) ?? wanted;
    const { title, level, hidden } = mergeEdits<Pick<ManualTocEntry, Field>>(latest, wanted, edited);
    checkSession();
    const { entry } = await ManualTocApi.create(
      { ...input, title, level, hidden },
      onlyOnce(round === 1 ? requestId : `${requestId} ${round}`),
    );
    own.add(entry.id);
    checkSession();
    there = await listPlace(input);
    // The request had arrived before, and somebody has replaced or deleted the entry since.
    if (!there.some(({ id }) => id === entry.id)) break;
    // Another computer may have written in the same moment, before it or after it.
    const last = there.at(-1);
    const theirs = there.findLast(({ id }) => !own.has(id));
    const isLost = (field: Field) =>
      edited.includes(field)
        ? last === theirs && last?.[field] === seen?.[field]
        : theirs && last?.[field] !== theirs[field];
    if (!FIELDS.some(isLost)) break;
  }
  await deleteEntries(input.bookId, there.slice(0, -1), checkSession);
  return there.at(-1);
}

/** Deletes an entry and all older ones at its place, which another computer may not have deleted yet. */
export async function removeEntry(bookId: string, id: string): Promise<void> {
  const checkSession = watchSession();
  const { entries } = await ManualTocApi.listByBook(bookId, { fresh: true });
  const entry = entries.find((other) => other.id === id);
  if (!entry) return;
  const there = entries.filter((other) => isAt(entry, other));
  await deleteEntries(bookId, there.slice(0, there.indexOf(entry) + 1), checkSession);
}

/** The last entry of each place. Earlier ones at the same place are about to be deleted. */
export function latestOfEachPlace(entries: readonly ManualTocEntry[]): ManualTocEntry[] {
  return [...new Map(entries.map((entry) => [`${entry.kind} ${entry.rawStart}`, entry])).values()];
}

export function isAt(place: Place, other: Place): boolean {
  return place.rawStart === other.rawStart && place.kind === other.kind;
}

/** The account's entries at a place, in the order in which they were made. */
async function listPlace({ bookId, rawStart, kind = "manual" }: ManualTocCreateInput): Promise<ManualTocEntry[]> {
  const { entries } = await ManualTocApi.listByBook(bookId, { fresh: true });
  return entries.filter((entry) => isAt({ rawStart, kind }, entry));
}

/** Deletes entries, the oldest first: if this is interrupted, the latest ones are left. */
async function deleteEntries(bookId: string, entries: ManualTocEntry[], checkSession: () => void): Promise<void> {
  for (const { id } of entries) {
    checkSession();
    await unlessGone(() => ManualTocApi.deleteById(bookId, id));
  }
}
