import type { Translate } from "#core/base/locale/translate.ts";
import type { OcrProgress } from "#core/base/registry/platform.ts";

/** Recognition fills the stretch of the upload in which a file is read. */
export function ocrUploadPct({ page, pages }: OcrProgress): number {
  return Math.round(5 + (25 * page) / Math.max(1, pages));
}

export function ocrProgressPct(progress: OcrProgress): number {
  const { received, total } = runningDownload(progress) ?? { received: progress.page, total: progress.pages };
  return Math.round((100 * received) / Math.max(1, total));
}

export function ocrProgressLabel(progress: OcrProgress, translate: Translate): string {
  const { stage, page, pages } = progress;
  const download = runningDownload(progress);
  if (download) {
    const megabytes = (bytes: number) => Math.round(bytes / 1_000_000);
    return translate("upload.ocrDownloading", {
      done: megabytes(download.received),
      total: megabytes(download.total),
    });
  }
  if (stage === "pages") return translate("upload.recognizing", { page, pages });
  return translate(stage === "loading" ? "upload.ocrLoading" : "upload.ocrLanguage");
}

function runningDownload({ stage, download }: OcrProgress) {
  return stage === "loading" && download && download.received < download.total ? download : undefined;
}
