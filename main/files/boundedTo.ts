/**
 * Passes on what arrives, and fails once that is longer than expected of anything: an endless answer would fill the
 * disk.
 */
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
