// @vitest-environment happy-dom
import { createMemoryRouter, RouterProvider } from "react-router";
import { expect, test, vi } from "vitest";
import { LinkNavigatorContext } from "#design/interaction/useInAppLink.ts";
import { PageShell } from "#design/pages/PageShell.tsx";
import { byTestId, click, render, settle } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { downloadBlob } from "./downloadBlob.ts";
import { isEditableTarget } from "./isEditableTarget.ts";
import { LostScreen } from "./LostScreen.tsx";
import { UrlPager } from "./Pager.tsx";
import { nearestSpeedIndex, PLAYBACK_SPEEDS, speedLabel } from "./playbackSpeeds.ts";
import { useBusyAction } from "./useBusyAction.ts";

test.each([
  ["/?page=3", 0, "/?page=3"],
  ["/?page=3", 24, "/?page=2"],
  ["/?page=2", 24, "/?page=2"],
])("at %s a list of %i, twelve on a page, is shown at %s", async (address, total, shownAt) => {
  const shown = await showScreen(<UrlPager total={total} defaultPageSize={12} />, address);
  expect(shown.address).toBe(shownAt);
});

test("the pager leads on and back, ends where its list does, and each page begins at its top", async () => {
  const list = (
    <PageShell>
      <UrlPager total={30} defaultPageSize={12} />
    </PageShell>
  );
  const shown = await showScreen(list);
  const press = async (way: string) => {
    byTestId("page-shell").scrollTop = 900;
    click(byTestId(`pagination-${way}`));
    await settle();
    const page = document.querySelector("[aria-current=page]")?.textContent;
    expect(page).toBe(new URLSearchParams(shown.address.slice(2)).get("page") ?? "1");
    return [shown.address, byTestId("page-shell").scrollTop];
  };
  expect(await press("prev")).toEqual(["/", 900]);
  expect([await press("next"), await press("next"), await press("next")]).toEqual([
    ["/?page=2", 0],
    ["/?page=3", 0],
    ["/?page=3", 900],
  ]);
  expect(await press("prev")).toEqual(["/?page=2", 0]);
});

test("of many pages, the pager shows both ends and where one is", async () => {
  await showScreen(<UrlPager total={240} defaultPageSize={12} />, "/?page=9");
  expect(byTestId("pagination").textContent).toBe("Prev1…8910…20Next");
});

test("a screen that breaks, and an address that leads nowhere, lead back to the shelf", async () => {
  for (const level of ["error", "warn"] as const) vi.spyOn(console, level).mockReturnValue();
  const lost = { path: "*", element: <LostScreen /> };
  const opened = vi.fn();
  for (const route of [lost, { path: "/", element: <Broken />, errorElement: <LostScreen /> }]) {
    document.body.replaceChildren();
    render(
      <LinkNavigatorContext value={opened}>
        <RouterProvider router={createMemoryRouter([route])} />
      </LinkNavigatorContext>,
    );
    await settle();
    click(byTestId("lost-home"));
  }
  expect(opened.mock.calls).toEqual([["/"], ["/"]]);
  vi.restoreAllMocks();
});

test("a file that was handed over takes no more room in the page", () => {
  const [handed, released] = [vi.spyOn(HTMLAnchorElement.prototype, "click").mockReturnValue(), vi.fn()];
  vi.spyOn(URL, "createObjectURL").mockReturnValue("blob:1");
  vi.spyOn(URL, "revokeObjectURL").mockImplementation(released);
  downloadBlob(new Blob(["a"]), "words.csv");
  expect([handed.mock.contexts[0], released.mock.calls]).toEqual([
    expect.objectContaining({ href: "blob:1", download: "words.csv" }),
    [["blob:1"]],
  ]);
  vi.restoreAllMocks();
});

test.each([
  [0.1, 0.75],
  [1.125, 1],
  [1.2, 1.25],
  [9, 2],
])("of the speeds, %f is nearest to %f", (speed, nearest) => {
  expect(PLAYBACK_SPEEDS[nearestSpeedIndex(speed)]).toBe(nearest);
  expect(speedLabel(1.5)).toBe("1.5×");
});

test("keys belong to the text that is written, wherever that is", () => {
  const isEditable = (tag: string) => isEditableTarget(document.createElement(tag));
  expect(["input", "textarea", "button"].map(isEditable)).toEqual([true, true, false]);
});

function Broken(): never {
  throw new Error("broken");
}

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
