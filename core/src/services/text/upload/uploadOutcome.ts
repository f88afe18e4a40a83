import { analytics } from "#core/base/analytics/analytics.ts";
import { UploadBlocked, UploadFail } from "#core/base/analytics/analyticsEvents.ts";
import type { Translate } from "#core/base/locale/translate.ts";
import { UploadError, type UploadReason } from "./UploadError.ts";
import { useUploadJobStore } from "./useUploadJobStore.ts";

/** What every event of an upload tells about it. */
export interface UploadEventInfo {
  format: string;
  sizeBytes: number;
  source: "file" | "catalog";
  /** Onto this computer only. */
  local: boolean;
}

export type UploadOutcome =
  | { kind: "blocked"; reason: "too-large" | "duplicate" }
  | { kind: "fail"; stage: "parse" | "upload"; reason: UploadReason | "network" };

export function uploadFormatOf(fileName: string): string {
  return fileName.slice(fileName.lastIndexOf(".") + 1).toLowerCase();
}

export function uploadOutcome(error: unknown): UploadOutcome {
  const status = statusOf(error);
  if (status === 413) return { kind: "blocked", reason: "too-large" };
  if (status === 409) return { kind: "blocked", reason: "duplicate" };
  if (error instanceof UploadError) return { kind: "fail", stage: error.stage, reason: error.reason };
  return { kind: "fail", stage: "upload", reason: "network" };
}

export function trackUploadOutcome(error: unknown, info: UploadEventInfo): void {
  const { kind, ...details } = uploadOutcome(error);
  analytics.track(kind === "blocked" ? UploadBlocked : UploadFail, { ...info, ...details });
}

/** A duplicate is a warning beside the picked file; any other failure takes the file away. */
export function showUploadFailure(
  error: unknown,
  translate: Translate,
  onFailed: () => void,
  duplicateMessage?: string,
): void {
  const told = (error instanceof Error && error.message) || translate("upload.failed");
  const message = told === "internal" ? translate("upload.errors.internal") : told;
  const job = useUploadJobStore.getState();
  if (statusOf(error) === 409) {
    job.failDuplicate(duplicateMessage ?? message);
    return;
  }
  job.fail(message);
  onFailed();
}

function statusOf(error: unknown): unknown {
  return error instanceof Error && "status" in error ? error.status : undefined;
}
