import { onlyOnce } from "../backend/onlyOnce.ts";
import { ReviewApi } from "../backend/ReviewApi.ts";
import type { GradeBody } from "../backend/records/vocabulary.ts";
import { unlessGone } from "../outbox/failures.ts";
import type { QueuedWrite } from "../outbox/QueuedWrite.ts";

/** A grade that waits to be sent. All tries carry the same id, since the backend would otherwise count it twice. */
type WaitingGrade = GradeBody & { requestId?: string };

const submitGrade: QueuedWrite<WaitingGrade> = {
  domain: "review",
  op: "submitGrade",
  table: "hybrid_vocabulary",
  rowId: ({ entryId }) => entryId,
  send: ({ entryId, grade, requestId }) =>
    unlessGone(() => ReviewApi.submitGrade({ entryId, grade }, requestId ? onlyOnce(requestId) : undefined)),
};

export const reviewWrites = { submitGrade };
