import { ManualTocApi } from "../backend/ManualTocApi.ts";
import type { ManualTocCreateInput } from "../backend/records/notes.ts";
import { createWrite } from "../outbox/createWrite.ts";
import { deleteWrite } from "../outbox/deleteWrite.ts";

interface ManualTocDelete {
  bookId: string;
  id: string;
  /** The entry that takes its place: until the backend has that one, this one stays. */
  tempId?: string;
}

export const manualTocWrites = {
  create: createWrite(
    "manual_toc",
    "hybrid_manual_toc",
    ({ input }: { input: ManualTocCreateInput }, options) => ManualTocApi.create(input, options),
    ({ entry: { id } }) => ({ id }),
  ),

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
