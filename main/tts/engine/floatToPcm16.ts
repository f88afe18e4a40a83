/** Samples from -1 to 1 as signed 16-bit little-endian numbers. */
export function floatToPcm16(samples: ArrayLike<number>): Uint8Array {
  const pcm = new Uint8Array(samples.length * 2);
  const view = new DataView(pcm.buffer);
  for (let index = 0; index < samples.length; index += 1) {
    const sample = Math.max(-1, Math.min(1, samples[index] || 0));
    view.setInt16(index * 2, Math.round(sample * 32767), true);
  }
  return pcm;
}
