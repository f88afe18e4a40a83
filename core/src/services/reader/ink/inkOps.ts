import { analytics } from "#core/base/analytics/analytics.ts";
import { InkDelete, InkDeleteFail, InkSave, InkSaveFail } from "#core/base/analytics/analyticsEvents.ts";
import { ioFailReason } from "#core/base/analytics/buckets.ts";
import { httpStatusOf } from "#core/base/http/HttpError.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { InkMark } from "#core/data/backend/records/ink.ts";
import { getInkRepository } from "#core/data/repositories.ts";

/** The largest mark that the backend accepts. */
export const INK_BODY_MAX_BYTES = 256 * 1024;

export type InkSaveError = "tooLarge" | "failed";

/** None of the functions in this file ever fails: what goes wrong is logged, and the result tells of it. */

export async function fetchInkMarks(bookId: string): Promise<InkMark[] | null> {
  try {
    return (await getInkRepository().listByBook(bookId)).marks ?? [];
  } catch (error) {
    clientLogger.report.error("[inkOps] load failed", error, { bookId, status: httpStatusOf(error) });
    return null;
  }
}

export async function putInkMark(mark: InkMark, shown?: InkMark): Promise<{ mark: InkMark } | { error: InkSaveError }> {
  const { id, createdAt: _created, updatedAt: _updated, ...body } = mark;
  const { bookId, kind, tool, color, exact, rawStart2, pad } = body;
  const bytes = new TextEncoder().encode(JSON.stringify(body)).length;
  if (bytes > INK_BODY_MAX_BYTES) {
    clientLogger.report.warn("[inkOps] put refused: too large", { id, bookId, bytes });
    analytics.track(InkSaveFail, { reason: "too-large" });
    return { error: "tooLarge" };
  }
  try {
    const saved = await getInkRepository().put(id, body, shown);
    const padStrokes = pad?.strokes.length ?? null;
    clientLogger.info("[inkOps] put ok", { id, kind, tool, color, exact, twoEnds: rawStart2 !== null, padStrokes });
    analytics.track(InkSave, { kind, tool });
    return saved;
  } catch (error) {
    const status = httpStatusOf(error);
    clientLogger.report.error("[inkOps] put failed", error, { id, bookId, status });
    analytics.track(InkSaveFail, { reason: ioFailReason(status) });
    return { error: "failed" };
  }
}

export async function deleteInkMark(id: string): Promise<boolean> {
  try {
    await getInkRepository().deleteById(id);
    clientLogger.info("[inkOps] delete ok", { id });
    analytics.track(InkDelete);
    return true;
  } catch (error) {
    const status = httpStatusOf(error);
    clientLogger.report.error("[inkOps] delete failed", error, { id, status });
    analytics.track(InkDeleteFail, { reason: ioFailReason(status) });
    return false;
  }
}
