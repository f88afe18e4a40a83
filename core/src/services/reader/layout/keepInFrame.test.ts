// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { keepInFrame } from "./keepInFrame.ts";

const FRAME = 400;

test.each([
  ["that fits", FRAME, ""],
  ["with half a line too much", FRAME + 15, "1.44"],
  ["with a long sentence, which is scrolled", FRAME + 300, ""],
])("the lines of a page %s", (_which, height, lineHeight) => {
  document.body.innerHTML = `<style>p { font-size: 20px; line-height: 30px }</style><div><p class="reader-content"></p></div>`;
  const page = document.querySelector("div")!;
  const text = document.querySelector("p")!;
  // The line height is left over from the page before.
  text.style.lineHeight = "1";
  Object.defineProperties(page, { scrollHeight: { value: height }, clientHeight: { value: FRAME } });
  Object.defineProperty(text, "offsetHeight", { value: FRAME });
  keepInFrame(page);
  expect(text.style.lineHeight).toBe(lineHeight);
});
