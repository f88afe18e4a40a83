interface Places {
  /** Where weights are written, in bytes. Each write is of four. */
  writes: { offset: number; stride: number; count: number }[];
}

const WRITE_BYTES = 4;

/** Changes weights of the model in place. */
export function applyModelPatch(model: Uint8Array, places: string, weights: Uint8Array): void {
  const { writes }: Places = JSON.parse(places);
  const used = writes.reduce((sum, { count }) => sum + count * WRITE_BYTES, 0);
  if (used !== weights.length) throw new Error(`OCR model patch: used ${used} of ${weights.length} bytes`);
  let cursor = 0;
  for (const { offset, stride, count } of writes) {
    for (let write = 0; write < count; write += 1) {
      model.set(weights.subarray(cursor, cursor + WRITE_BYTES), offset + write * stride);
      cursor += WRITE_BYTES;
    }
  }
}
