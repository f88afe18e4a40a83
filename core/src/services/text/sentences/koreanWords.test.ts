import { expect, test } from "vitest";
import { koreanWordTest } from "./koreanWords.ts";

test.each([
  ["그는 도서", "관에 갔다", true],
  ["그는 도서", "관리를 했다", false],
  // Words that the book has nowhere else: their syllables tell.
  ["그를 다", "그쳤다", true],
  ["비가 왔다", "하늘이 맑았다", false],
  ["He left", "그는", false],
])("%s | %s", (line, next, isOneWord) => {
  const text = "어제 도서관에 가서 도서 관리를 했고 도서 관리를 또 했다. 나를 다그치며 웃었다 하고 말했다 또 그날 밤. ";
  expect(koreanWordTest(text.repeat(3))(line, next)).toBe(isOneWord);
});
