import type { Translate } from "#core/base/locale/translate.ts";
import { EmptyTextError, LockedFileError, NoTextFoundError, UnpackedTooLargeError } from "../import/importErrors.ts";
import { UnknownLanguageError } from "../ocr/UnknownLanguageError.ts";

export type UploadReason = "empty-text" | "no-text" | "ocr-assets" | "parse" | "rejected" | "server";

/** A failed upload; the message is written for the reader. */
export class UploadError extends Error {
  override readonly name = "UploadError";
  readonly stage: "parse" | "upload";
  readonly reason: UploadReason;
  /** The backend's answer, or 413 for a file that is too large. */
  readonly status?: number;

  constructor(message: string, stage: UploadError["stage"], reason: UploadReason, status?: number) {
    super(message);
    this.stage = stage;
    this.reason = reason;
    this.status = status;
  }
}

/** What the reader is told when a file can't be read. */
export function uploadErrorText(error: unknown, translate: Translate): string {
  switch (parseFailureReason(error)) {
    case "no-text":
      return translate("upload.errors.noTextFound");
    case "ocr-assets":
      return translate("upload.errors.ocrAssets");
    case "empty-text":
      return translate("upload.emptyFile");
    default:
      if (error instanceof UnpackedTooLargeError) return translate("upload.tooLarge");
      if (error instanceof UnknownLanguageError) return translate("upload.errors.unknownLanguage");
      if (error instanceof LockedFileError) return translate("upload.errors.locked");
      return `${translate("upload.failed")}: ${translate("reader.loadFailedDetail")}`;
  }
}

export function parseFailureReason(error: unknown): UploadReason {
  if (error instanceof NoTextFoundError) return "no-text";
  if (error instanceof EmptyTextError) return "empty-text";
  return error instanceof Error && error.name === "OcrAssetError" ? "ocr-assets" : "parse";
}
