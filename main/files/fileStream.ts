import { type FileHandle, open } from "node:fs/promises";

const CHUNK_BYTES = 256 * 1024;

/** Streams the bytes from `start` to `end`, inclusive. They are read only as fast as they are taken. */
export function fileStream(path: string, start: number, end: number): ReadableStream<Uint8Array<ArrayBuffer>> {
  let opening: Promise<FileHandle> | undefined;
  let position = start;
  // A page may give an answer up while its file is still being opened.
  const close = async () => (await opening?.catch(() => undefined))?.close();
  return new ReadableStream(
    {
      async pull(controller) {
        if (position > end) {
          await close();
          controller.close();
          return;
        }
        try {
          opening ??= open(path);
          const file = await opening;
          const chunk = new Uint8Array(Math.min(CHUNK_BYTES, end - position + 1));
          const { bytesRead } = await file.read(chunk, 0, chunk.length, position);
          if (bytesRead === 0) throw new Error(`file ended early: ${path}`);
          position += bytesRead;
          controller.enqueue(chunk.subarray(0, bytesRead));
        } catch (error) {
          await close();
          throw error;
        }
      },
      cancel: close,
    },
    // With no buffer, the file is opened only when somebody reads.
    { highWaterMark: 0 },
  );
}
