import { expect, test } from "vitest";
import type { OcrProgress } from "#core/base/registry/platform.ts";
import { ocrProgressLabel, ocrProgressPct, ocrUploadPct } from "./ocrProgress.ts";

test.each<[OcrProgress, string, number, number]>([
  [
    { stage: "loading", page: 0, pages: 9, download: { received: 3_000_000, total: 12_000_000 } },
    'upload.ocrDownloading {"done":3,"total":12}',
    25,
    5,
  ],
  [{ stage: "loading", page: 0, pages: 9, download: { received: 5, total: 5 } }, "upload.ocrLoading", 0, 5],
  [{ stage: "language", page: 0, pages: 9 }, "upload.ocrLanguage", 0, 5],
  [{ stage: "pages", page: 3, pages: 12 }, 'upload.recognizing {"page":3,"pages":12}', 25, 11],
])("%j", (progress, label, percent, percentOfUpload) => {
  const translate = (key: string, values?: object) => (values ? `${key} ${JSON.stringify(values)}` : key);
  expect(ocrProgressLabel(progress, translate as never)).toBe(label);
  expect([ocrProgressPct(progress), ocrUploadPct(progress)]).toEqual([percent, percentOfUpload]);
});
