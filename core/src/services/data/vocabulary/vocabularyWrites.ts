import type { VocabularyCreateBody, VocabularyMigrateBody } from "../backend/records/vocabulary.ts";
import { VocabularyApi } from "../backend/VocabularyApi.ts";
import { createWrite } from "../outbox/createWrite.ts";
import { deleteWrite } from "../outbox/deleteWrite.ts";
import { unlessGone } from "../outbox/failures.ts";
import type { QueuedWrite } from "../outbox/QueuedWrite.ts";

interface EntryWrite {
  entryId: string;
}

const ofEntry = {
  domain: "vocabulary",
  table: "hybrid_vocabulary",
  rowId: ({ entryId }: EntryWrite) => entryId,
} as const;

const patchRawStart: QueuedWrite<EntryWrite & { rawStart: number }> = {
  ...ofEntry,
  op: "patchRawStart",
  send: ({ entryId, rawStart }) => unlessGone(() => VocabularyApi.patchRawStart(entryId, rawStart)),
};

const migrate: QueuedWrite<EntryWrite & { body: VocabularyMigrateBody }> = {
  ...ofEntry,
  op: "migrate",
  send: ({ entryId, body }) => unlessGone(() => VocabularyApi.migrate(entryId, body)),
};

export const vocabularyWrites = {
  create: createWrite(
    "vocabulary",
    "hybrid_vocabulary",
    ({ body }: { body: VocabularyCreateBody }, options) => VocabularyApi.create(body, options),
    ({ entry: { id, userId, createdAt } }) => ({ id, user_id: userId, created_at: createdAt }),
  ),
  patchRawStart,
  migrate,
  delete: deleteWrite("vocabulary", "hybrid_vocabulary", ofEntry.rowId, ({ entryId }) =>
    VocabularyApi.deleteById(entryId),
  ),
};
