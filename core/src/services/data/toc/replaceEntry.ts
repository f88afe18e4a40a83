import { ManualTocApi } from "../backend/ManualTocApi.ts";
import type { ManualTocCreateInput, ManualTocEntry } from "../backend/records/notes.ts";
import { watchSession } from "../mirror/owner.ts";
import { unlessGone } from "../outbox/deleteWrite.ts";
import { mergeEdits } from "../outbox/mergeEdits.ts";

/** Where an entry stands. That tells which one it is: its id is another one after each change. */
export type Place = Pick<ManualTocEntry, "rawStart" | "kind">;

export interface EntryChange {
  /** The entry as it shall be. */
  input: ManualTocCreateInput;
  /** The entry as it was before. Without it, none of the account's fields count. */
  seen?: ManualTocEntry;
}

const FIELDS = ["title", "level", "hidden"] as const;
type Field = (typeof FIELDS)[number];

/**
 * Changes the entry at a place, and gives what stands there then. The backend knows no change of an entry, and two computers
 * may change one at the same time: a new entry, made from the latest one, takes the place of all before it.
 *
 * It can end anywhere and be begun again with the same request id. That makes one entry at most, also when a request that
 * seemed lost arrives late, and the answer to a repeated one tells which entry it was.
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
      { headers: { "X-Request-Id": round === 1 ? requestId : `${requestId} ${round}` } },
    );
    own.add(entry.id);
    checkSession();
    there = await listPlace(input);
    // It arrived long ago, and somebody has replaced or deleted it since.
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

/** Deletes an entry, and what another computer had still to delete when it put that one in its place. */
export async function removeEntry(bookId: string, id: string): Promise<void> {
  const checkSession = watchSession();
  const { entries } = await ManualTocApi.listByBook(bookId, { fresh: true });
  const entry = entries.find((other) => other.id === id);
  if (!entry) return;
  const there = entries.filter((other) => isAt(entry, other));
  await deleteEntries(bookId, there.slice(0, there.indexOf(entry) + 1), checkSession);
}

/** Those that are about to be deleted stand before the one that takes their place. */
export function latestOfEachPlace(entries: readonly ManualTocEntry[]): ManualTocEntry[] {
  return [...new Map(entries.map((entry) => [`${entry.kind} ${entry.rawStart}`, entry])).values()];
}

export function isAt(place: Place, other: Place): boolean {
  return place.rawStart === other.rawStart && place.kind === other.kind;
}

/** In the order in which they were made. */
async function listPlace({ bookId, rawStart, kind = "manual" }: ManualTocCreateInput): Promise<ManualTocEntry[]> {
  const { entries } = await ManualTocApi.listByBook(bookId, { fresh: true });
  return entries.filter((entry) => isAt({ rawStart, kind }, entry));
}

/** The oldest first: what is left when this is cut off is the latest. */
async function deleteEntries(bookId: string, entries: ManualTocEntry[], checkSession: () => void): Promise<void> {
  for (const { id } of entries) {
    checkSession();
    await unlessGone(() => ManualTocApi.deleteById(bookId, id));
  }
}
