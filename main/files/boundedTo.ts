/** Passes on what arrives, and fails once it is longer than anything that is expected: without an end it would fill the disk. */
export function boundedTo(maxBytes: number) {
  return async function* (chunks: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
    let received = 0;
    for await (const chunk of chunks) {
      received += chunk.length;
      if (received > maxBytes) throw new Error(`more than ${maxBytes} bytes`);
      yield chunk;
    }
  };
}
