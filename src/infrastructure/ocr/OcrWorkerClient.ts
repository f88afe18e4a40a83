import type { OcrAnswer, OcrReply, OcrRequest } from "./workerMessages.ts";

interface Pending {
  resolve: (answer: OcrAnswer) => void;
  reject: (error: Error) => void;
}

/** The page's end of one worker. Several requests may be under way at once. */
export class OcrWorkerClient {
  readonly #worker: Worker;
  readonly #pending = new Map<number, Pending>();
  #lastId = 0;

  constructor(scriptUrl: string) {
    this.#worker = new Worker(scriptUrl, { type: "module" });
    this.#worker.onmessage = ({ data }: MessageEvent<OcrReply>) => {
      const pending = this.#pending.get(data.id);
      this.#pending.delete(data.id);
      if (data.ok) pending?.resolve(data);
      else pending?.reject(new Error(`OCR worker: ${data.error}`));
    };
    this.#worker.onerror = ({ message }) => this.#fail(`OCR worker crashed: ${message}`);
  }

  request(message: OcrRequest, transfers: Transferable[] = []): Promise<OcrAnswer> {
    this.#lastId += 1;
    const id = this.#lastId;
    return new Promise((resolve, reject) => {
      this.#pending.set(id, { resolve, reject });
      this.#worker.postMessage({ ...message, id }, transfers);
    });
  }

  terminate(): void {
    this.#worker.terminate();
    this.#fail("OCR worker was ended");
  }

  #fail(message: string): void {
    for (const { reject } of this.#pending.values()) reject(new Error(message));
    this.#pending.clear();
  }
}
