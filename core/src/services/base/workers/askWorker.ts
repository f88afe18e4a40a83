/** For a worker that answers each message with one, and is asked again only then. */
export function askWorker<Answer>(
  worker: Pick<Worker, "postMessage" | "onmessage" | "onerror">,
  message: unknown,
): Promise<Answer> {
  return new Promise((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<Answer>) => resolve(data);
    worker.onerror = ({ message: reason }) => reject(new Error(`worker died: ${reason || "unknown"}`));
    worker.postMessage(message);
  });
}
