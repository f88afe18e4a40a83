/*
 * Wraps the notes repository so that its callers get plain results instead of errors. Each call
 * awaits the repository, then counts a success in analytics or, for a write that failed, goes
 * through one shared helper that logs it and counts the failure with a reason. Loading is logged
 * when it fails but not counted.
 */
import { analytics } from "#core/base/analytics/analytics.ts";
import {
  NoteCreate,
  NoteCreateFail,
  NoteDelete,
  NoteDeleteFail,
  NoteEdit,
  NoteEditFail,
} from "#core/base/analytics/analyticsEvents.ts";
import type { AnalyticsType } from "#core/base/analytics/analyticsRegistry.ts";
import { ioFailReason } from "#core/base/analytics/buckets.ts";
import { httpStatusOf } from "#core/base/http/HttpError.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { Note, NoteCreateBody, NoteUpdateBody } from "#core/data/backend/records/notes.ts";
import { getNotesRepository } from "#core/data/repositories.ts";

/** None of the functions in this file ever fails: what goes wrong is logged, and the result is null or false. */

export async function loadNotes(bookId: string): Promise<Note[] | null> {
  try {
    // An answer without a list counts as a book without notes. Null is kept for failure, on which
    // bookNotes.ts leaves the shown notes alone and lets unsaved changes wait.
    return (await getNotesRepository().listByBook(bookId)).notes ?? [];
  } catch (error) {
    clientLogger.report.error("[noteOps] load non-ok", error, { bookId, status: httpStatusOf(error) });
    return null;
  }
}

export async function createNoteInDB(draft: NoteCreateBody, uuid?: string): Promise<Note | null> {
  try {
    const { note } = await getNotesRepository().create(draft, uuid);
    // Counted only after the repository has answered, so a rejected call is never counted as both
    // made and failed.
    analytics.track(NoteCreate);
    return note;
  } catch (error) {
    reportFailure("create", NoteCreateFail, error, { bookId: draft.bookId });
    return null;
  }
}

export async function updateNoteInDB(noteId: string, patch: NoteUpdateBody, shown?: Note): Promise<Note | null> {
  try {
    // Passes on the note as the writer saw it, which lets the repository tell their edits from
    // changes made elsewhere.
    const { note } = await getNotesRepository().update(noteId, patch, shown);
    analytics.track(NoteEdit);
    return note;
  } catch (error) {
    reportFailure("edit", NoteEditFail, error, { noteId });
    return null;
  }
}

export async function deleteNoteInDB(noteId: string): Promise<boolean> {
  try {
    await getNotesRepository().deleteById(noteId);
    analytics.track(NoteDelete);
    return true;
  } catch (error) {
    reportFailure("delete", NoteDeleteFail, error, { noteId });
    return false;
  }
}

function reportFailure(what: string, event: AnalyticsType, error: unknown, about: Record<string, string>): void {
  const status = httpStatusOf(error);
  clientLogger.report.error(`[noteOps] ${what} non-ok`, error, { ...about, status });
  analytics.track(event, { reason: ioFailReason(status) });
}
