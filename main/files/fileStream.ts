import { type FileHandle, open } from "node:fs/promises";

const CHUNK_BYTES = 256 * 1024;

/** The bytes from start to end, inclusive, read only as fast as they are taken. */
export function fileStream(path: string, start: number, end: number): ReadableStream<Uint8Array<ArrayBuffer>> {
  let file: FileHandle | undefined;
  let position = start;
  return new ReadableStream(
    {
      async pull(controller) {
        if (position > end) {
          await file?.close();
          controller.close();
          return;
        }
        file ??= await open(path);
        const chunk = new Uint8Array(Math.min(CHUNK_BYTES, end - position + 1));
        const { bytesRead } = await file.read(chunk, 0, chunk.length, position);
        if (bytesRead === 0) {
          await file.close();
          throw new Error(`file ended early: ${path}`);
        }
        position += bytesRead;
        controller.enqueue(chunk.subarray(0, bytesRead));
      },
      async cancel() {
        await file?.close();
      },
    },
    // Nothing is opened before someone reads.
    { highWaterMark: 0 },
  );
}
