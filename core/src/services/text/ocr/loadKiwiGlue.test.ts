import { expect, test } from "vitest";
import { platform, setPlatform } from "#core/base/registry/platform.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import { bookWords } from "../brokenWords.ts";
import { glueKoreanLines, loadKiwiGlue } from "./loadKiwiGlue.ts";

test("Korean lines are joined to the words that an analyser knows", () => {
  const known = ["바다가", "조용히", "빛났다"];
  const score = (text: string) => text.split(" ").filter((word) => known.includes(word)).length;
  expect(glueKoreanLines(["바다", "가 조용", "히 ", "빛났다"], score)).toBe("바다가 조용히 빛났다");
  expect(glueKoreanLines([], score)).toBe("");
});

test("where there is no analyser, each line of Korean ends with a word", async () => {
  installMemoryPlatform();
  setPlatform({ ...platform, ocrAssetBase: "file:///nowhere/" });
  const joinLines = await loadKiwiGlue();
  const lines = ["바다가 조용히", "빛났다."];
  expect(joinLines(lines, bookWords(lines))).toBe("바다가 조용히 빛났다.");
});
