/*
 * Feeds an endless source through the byte limit and checks where it stops.
 */
import { expect, test } from "vitest";
import { boundedTo } from "./boundedTo.ts";

test("a download that doesn't end is broken off", async () => {
  let sent = 0;
  async function* endless() {
    for (;;) {
      sent += 1;
      yield new Uint8Array(4);
    }
  }
  let kept = 0;
  const downloading = async () => {
    for await (const chunk of boundedTo(10)(endless())) kept += chunk.length;
  };
  await expect(downloading()).rejects.toThrow("more than 10 bytes");
  // Chunks of 4 bytes add up to 4, 8 and 12: the third exceeds 10 and is not passed on.
  expect([sent, kept]).toEqual([3, 8]);
});
