/**
 * Writes a 44-byte header and the joined chunks into one buffer, whose size is summed up first.
 */
export const WAV_HEADER_BYTES = 44;
const BYTES_PER_SAMPLE = 2;

/** Makes a WAV file of mono 16-bit audio. */
export function wavFromChunks(chunks: readonly Uint8Array[], sampleRate: number): Buffer<ArrayBuffer> {
  const dataLength = chunks.reduce((sum, chunk) => sum + chunk.byteLength, 0);
  const wav = Buffer.alloc(WAV_HEADER_BYTES + dataLength);
  wav.write("RIFF", 0, "latin1");
  // The RIFF size leaves out the 8 bytes up to its own end: 100 bytes of audio give 44 - 8 + 100 =
  // 136.
  wav.writeUInt32LE(WAV_HEADER_BYTES - 8 + dataLength, 4);
  wav.write("WAVEfmt ", 8, "latin1");
  wav.writeUInt32LE(16, 16);
  wav.writeUInt16LE(1, 20);
  wav.writeUInt16LE(1, 22);
  wav.writeUInt32LE(sampleRate, 24);
  // Bytes per second: 24000 samples of 2 bytes give 48000.
  wav.writeUInt32LE(sampleRate * BYTES_PER_SAMPLE, 28);
  wav.writeUInt16LE(BYTES_PER_SAMPLE, 32);
  wav.writeUInt16LE(BYTES_PER_SAMPLE * 8, 34);
  wav.write("data", 36, "latin1");
  wav.writeUInt32LE(dataLength, 40);
  let offset = WAV_HEADER_BYTES;
  for (const chunk of chunks) {
    wav.set(chunk, offset);
    offset += chunk.byteLength;
  }
  return wav;
}
