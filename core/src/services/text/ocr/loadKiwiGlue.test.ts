import { expect, test } from "vitest";
import { glueKoreanLines } from "./loadKiwiGlue.ts";

test("Korean lines are joined to the words that an analyser knows", () => {
  const known = ["바다가", "조용히", "빛났다"];
  const score = (text: string) => text.split(" ").filter((word) => known.includes(word)).length;
  expect(glueKoreanLines(["바다", "가 조용", "히 ", "빛났다"], score)).toBe("바다가 조용히 빛났다");
  expect(glueKoreanLines([], score)).toBe("");
});
