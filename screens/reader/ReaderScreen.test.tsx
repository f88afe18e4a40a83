// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { settle } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { ReaderRehearsal } from "./ReaderScreen.tsx";

test("a reader that is only rehearsed is nowhere to be seen and hears no key", async () => {
  await showScreen(<ReaderRehearsal />);
  expect(document.querySelector("[data-testid]")).toBeNull();
  document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "f", ctrlKey: true, bubbles: true }));
  await settle();
  expect(useReaderStore.getState().searchOpen).toBe(false);
});
