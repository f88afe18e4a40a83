// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { byTestId, click, render, settle } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { UrlPager } from "./Pager.tsx";
import { useBusyAction } from "./useBusyAction.ts";

test.each([
  ["/?page=3", 0, "/?page=3"],
  ["/?page=3", 24, "/?page=2"],
  ["/?page=2", 24, "/?page=2"],
])("at %s a list of %i, twelve on a page, is shown at %s", async (address, total, shownAt) => {
  const shown = await showScreen(<UrlPager total={total} defaultPageSize={12} />, address);
  expect(shown.address).toBe(shownAt);
});

const action = vi.fn<() => Promise<void>>();
function ActionButton() {
  const { running, run } = useBusyAction(action);
  return (
    <button type="button" data-testid="run" aria-busy={running} onClick={() => void run().catch(() => {})}>
      Run
    </button>
  );
}

test("an action is run once at a time, and again after it has failed", async () => {
  const first = Promise.withResolvers<void>();
  action.mockReturnValueOnce(first.promise).mockResolvedValue();
  render(<ActionButton />);
  for (const _press of [1, 2]) click(byTestId("run"));
  expect([action.mock.calls.length, byTestId("run").getAttribute("aria-busy")]).toEqual([1, "true"]);
  first.reject(new Error("offline"));
  await settle();
  expect(byTestId("run").getAttribute("aria-busy")).toBe("false");
  click(byTestId("run"));
  expect(action).toHaveBeenCalledTimes(2);
});
