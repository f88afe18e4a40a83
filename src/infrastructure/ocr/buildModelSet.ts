import { OcrAssetError } from "./OcrAssetError.ts";
import { modelFilesOf } from "./paddleModels.ts";
import type { OcrModelSet } from "./workerMessages.ts";

type Bytes = Uint8Array<ArrayBuffer>;

interface Patch {
  /** In bytes; each write is of four. */
  writes: { offset: number; stride: number; count: number }[];
}

const WRITE_BYTES = 4;

/** One recognizer's files, copied, since they move to the worker while the fetched ones stay for the next. */
export function buildModelSet(name: string, files: ReadonlyMap<string, Bytes>): OcrModelSet {
  const bytes = modelFilesOf(name).map((path) => {
    const file = files.get(path);
    if (!file) throw new OcrAssetError(path);
    return file;
  });
  const [detection, recognition, dictionary, patchJson, patchBin] = bytes as [Bytes, Bytes, Bytes, Bytes?, Bytes?];
  const patched = patchJson && patchBin ? applyModelPatch(recognition, patchJson, patchBin) : recognition.slice();
  return {
    name,
    detection: detection.slice().buffer,
    recognition: patched.buffer,
    dictionary: dictionary.slice().buffer,
  };
}

export function applyModelPatch(model: Bytes, patchJson: Uint8Array, patchBin: Uint8Array): Bytes {
  const { writes }: Patch = JSON.parse(new TextDecoder().decode(patchJson));
  const used = writes.reduce((sum, { count }) => sum + count * WRITE_BYTES, 0);
  if (used !== patchBin.length) throw new Error(`OCR model patch: used ${used} of ${patchBin.length} bytes`);
  const patched = model.slice();
  let cursor = 0;
  for (const { offset, stride, count } of writes) {
    for (let write = 0; write < count; write += 1) {
      patched.set(patchBin.subarray(cursor, cursor + WRITE_BYTES), offset + write * stride);
      cursor += WRITE_BYTES;
    }
  }
  return patched;
}
