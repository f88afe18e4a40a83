import { expect, test } from "vitest";
import { installMemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import {
  deleteParagraphOverride,
  loadParagraphOverrides,
  moveParagraphOverrides,
  readOriginalText,
  upsertParagraphOverride,
} from "./paragraphOverrides.ts";

test("corrections change places, but not one that was saved again meanwhile", async () => {
  const memory = installMemoryDatabase();
  const stored = async () =>
    (await loadParagraphOverrides("b")).map(({ paragraphIdx, text, originalText }) => [
      paragraphIdx,
      text,
      originalText,
    ]);
  for (const at of [1, 2, 3]) await upsertParagraphOverride("b", at, `new ${at}`, `old ${at}`);
  const before = await loadParagraphOverrides("b");
  await upsertParagraphOverride("b", 3, "newer 3", "");
  const places = [2, 1, 4];
  await moveParagraphOverrides(
    before,
    before.map((override, at) => ({ ...override, paragraphIdx: places[at]! })),
  );
  expect(await stored()).toEqual([
    [1, "new 2", "old 2"],
    [2, "new 1", "old 1"],
    [3, "newer 3", "old 3"],
    [4, "new 3", "old 3"],
  ]);

  const [first] = await loadParagraphOverrides("b");
  await moveParagraphOverrides([first!], [{ ...first!, paragraphIdx: 3 }]);
  expect(await stored()).toContainEqual([3, "newer 3", "old 3"]);
  memory.close();
});

test("a correction that is taken back leaves the others, and those of other books", async () => {
  const memory = installMemoryDatabase();
  for (const bookId of ["b", "c"]) {
    for (const at of [1, 2]) await upsertParagraphOverride(bookId, at, `new ${at}`, `${bookId} ${at}`);
  }
  await deleteParagraphOverride("b", 1);
  const placesIn = async (bookId: string) =>
    (await loadParagraphOverrides(bookId)).map(({ paragraphIdx }) => paragraphIdx);
  expect([await placesIn("b"), await placesIn("c")]).toEqual([[2], [1, 2]]);
  expect([await readOriginalText("c", 2), await readOriginalText("b", 1)]).toEqual(["c 2", null]);
  memory.close();
});
