import type { RequestOptions } from "#core/base/http/httpClient.ts";
import { ManualTocApi } from "../backend/ManualTocApi.ts";
import type { ManualTocCreateInput, ManualTocEntry } from "../backend/records/notes.ts";
import { watchSession } from "../mirror/owner.ts";
import { createWrite } from "../outbox/createWrite.ts";
import { deleteWrite } from "../outbox/deleteWrite.ts";
import { editedFields, mergeEdits } from "../outbox/mergeEdits.ts";

interface ManualTocDelete {
  bookId: string;
  id: string;
  /** The entry that takes its place: until the backend has that one, this one stays. */
  tempId?: string;
}

interface ManualTocCreate {
  input: ManualTocCreateInput;
  /** The entry whose place it takes, as the account had it. Another computer may have replaced it since. */
  seen?: ManualTocEntry;
}

export const manualTocWrites = {
  create: createWrite("manual_toc", "hybrid_manual_toc", createEntry, ({ entry: { id } }) => ({ id })),

  delete: {
    ...deleteWrite(
      "manual_toc",
      "hybrid_manual_toc",
      ({ id }: ManualTocDelete) => id,
      ({ bookId, id }) => ManualTocApi.deleteById(bookId, id),
    ),
    waitsFor: ({ tempId }: ManualTocDelete) => tempId,
  },
};

async function createEntry(
  { input, seen }: ManualTocCreate,
  options?: RequestOptions,
): Promise<{ entry: ManualTocEntry }> {
  const checkSession = watchSession();
  const successors = seen ? await findSuccessors(input, seen) : [];
  checkSession();
  const [theirs] = successors;
  const edited = seen && editedFields(changeableOf(seen), changeableOf(input));
  const merged = theirs ? { ...input, ...mergeEdits(changeableOf(theirs), changeableOf(input), edited) } : input;
  const answer = await ManualTocApi.create(merged, options);
  // Sent again after a lost answer, this one stands among them.
  checkSession();
  const replaced = successors.find(({ id }) => id !== answer.entry.id);
  if (replaced) await ManualTocApi.deleteById(input.bookId, replaced.id);
  return answer;
}

/** What stands in the place of an entry that isn't there any more. */
async function findSuccessors(
  { bookId, rawStart, kind = "manual" }: ManualTocCreateInput,
  seen: ManualTocEntry,
): Promise<ManualTocEntry[]> {
  const { entries } = await ManualTocApi.listByBook(bookId, { fresh: true });
  if (entries.some(({ id }) => id === seen.id)) return [];
  return entries.filter((entry) => entry.rawStart === rawStart && entry.kind === kind);
}

function changeableOf({ title, level, hidden = false }: ManualTocCreateInput | ManualTocEntry) {
  return { title, level, hidden };
}
