// @vitest-environment happy-dom
import { act } from "react";
import { expect, test } from "vitest";
import { forgetPersonalState } from "#core/session/onPersonLeaves.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { addressAsLeft, useKeptAddress } from "../common/addressAsLeft.ts";
import { homeTabAsLeft } from "./homeTabs.ts";

function Screen() {
  useKeptAddress();
  return null;
}

test("a way back leads to the page and the search that was left, on the tab where that was, and only its reader", async () => {
  const { navigate } = await showScreen(<Screen />, "/?tab=vocab&q=haus&page=2");
  act(() => navigate("/vocabulary/b?page=3"));
  const addresses = () => [addressAsLeft("/vocabulary/b"), homeTabAsLeft("vocab"), homeTabAsLeft("notes")];
  expect(addresses()).toEqual(["/vocabulary/b?page=3", "/?tab=vocab&q=haus&page=2", "/?tab=notes"]);
  act(() => navigate("/?page=4"));
  expect([homeTabAsLeft("shelf"), ...addresses()]).toEqual([
    "/?page=4",
    "/vocabulary/b?page=3",
    "/?tab=vocab",
    "/?tab=notes",
  ]);
  forgetPersonalState();
  expect([addressAsLeft("/"), addressAsLeft("/vocabulary/b")]).toEqual(["/", "/vocabulary/b"]);
});
