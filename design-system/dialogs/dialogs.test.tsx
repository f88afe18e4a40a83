// @vitest-environment happy-dom
import type { ReactElement } from "react";
import { expect, test, vi } from "vitest";
import { type Paper, PaperContext } from "../foundations/PaperContext.ts";
import { GradeRow } from "../pages/GradeRow.tsx";
import { SwatchLegend } from "../settings/SwatchLegend.tsx";
import { byTestId, click, press, render } from "../testing/render.ts";
import { DropPicked } from "../upload/DropContent.tsx";
import { ActionSheet, ActionSheetCancel, ActionSheetScrim } from "./ActionSheet.tsx";
import { DrawerHeader } from "./DrawerHeader.tsx";
import { SlideOver } from "./SlideOver.tsx";
import { SlidePanel } from "./SlidePanel.tsx";
import { Toast } from "./Toast.tsx";

// Covers both kinds of item, one with a go handler and one that renders itself, and then each way
// of closing the sheet.
test("the arrow keys walk through a sheet of actions, which goes by Escape, its last button and a press beside it", () => {
  const [onDismiss, rename] = [vi.fn(), vi.fn()];
  // A link rather than a button, so that the walk below can tell the two items apart by their tag
  // names alone.
  const settings = (className: string) => (
    <a href="/a" role="menuitem" className={className}>
      Settings
    </a>
  );
  const items = [
    { label: "Rename", go: rename },
    { label: "Settings", render: settings },
  ];
  render(
    <ActionSheetScrim testId="scrim" onDismiss={onDismiss}>
      <ActionSheet items={items} />
      <ActionSheetCancel label="Cancel" onCancel={onDismiss} />
    </ActionSheetScrim>,
  );
  // The first press goes to the list when the focus is not yet inside it; later ones go to the
  // focused item, as they would for a reader at the keyboard.
  const walk = ["ArrowDown", "ArrowDown", "ArrowDown"].map((key) => {
    const list = byTestId("action-sheet");
    press(list.contains(document.activeElement) ? document.activeElement! : list, key);
    return document.activeElement?.tagName;
  });
  // Three presses on two items: Rename, Settings, then round to Rename again.
  expect(walk).toEqual(["BUTTON", "A", "BUTTON"]);
  click(byTestId("action-rename"));
  // Choosing an item runs its handler and doesn't dismiss the sheet. It also shows that a click
  // inside the scrim isn't taken for one on the scrim.
  expect([rename.mock.calls.length, onDismiss.mock.calls.length]).toEqual([1, 0]);
  // Sent to the body, so Escape has to work without the key being pressed inside the sheet.
  press(document.body, "Escape");
  click(byTestId("action-sheet-cancel"));
  click(byTestId("scrim"));
  // One call each for Escape, the cancel button and the scrim. The button lies inside the scrim,
  // so a click counted by both would make it four.
  expect(onDismiss).toHaveBeenCalledTimes(3);
});

test("a panel that has slid over the page goes by Escape, its button and a press beside it", () => {
  const onDismiss = vi.fn();
  render(<SlideOver title="Filters" onDismiss={onDismiss} closeIcon={null} closeLabel="Close" />);
  press(document.activeElement!, "Escape");
  click(document.querySelector("[aria-label=Close]")!);
  // The backdrop is hidden from assistive technology and has neither a label nor a test id, so it
  // is found by its class.
  click(document.querySelector(".slide-over-backdrop")!);
  expect(onDismiss).toHaveBeenCalledTimes(3);
});

test("a toast says what has happened and what can be done about it, and interrupts only for a failure", () => {
  const [onDismiss, onAction] = [vi.fn(), vi.fn()];
  // Without an argument the tone is undefined, which lets the default "plain" of Toast apply.
  const toast = (tone?: "error") => (
    <Toast
      {...{ message: "Not saved\nThe disk\nis full", tone, dismissLabel: "Dismiss", onDismiss }}
      action={{ label: "Retry", onAction }}
    />
  );
  const { rerender } = render(toast());
  const texts = () => Array.from(byTestId("toast").querySelectorAll("p"), ({ textContent }) => textContent);
  // Only the first line break parts message from detail; the second one stays within the detail.
  expect([byTestId("toast").role, texts()]).toEqual(["status", ["Not saved", "The disk\nis full"]]);
  rerender(toast("error"));
  expect(byTestId("toast").role).toBe("alert");
  click(byTestId("toast-action"));
  // The action leaves the toast standing: onDismiss is not called along with it.
  expect([onAction.mock.calls.length, onDismiss.mock.calls.length]).toEqual([1, 0]);
  click(document.querySelector("[aria-label=Dismiss]")!);
  expect(onDismiss).toHaveBeenCalledOnce();
});

// Each row pairs the name that fills the %s of the title with a function that builds the element
// around the handler it is given.
test.each<[string, (onUse: () => void) => ReactElement]>([
  [
    "panel beside the text",
    (onUse) => (
      <SlidePanel>
        <button type="button" onClick={onUse} />
      </SlidePanel>
    ),
  ],
  ["row of grades", (onUse) => <GradeRow grades={[{ tone: "good", label: "Good", onSelect: onUse }]} />],
  [
    "legend",
    (onUse) => <SwatchLegend items={[{ id: "a", color: "red", label: "A", enabled: true }]} onToggle={onUse} />,
  ],
  ["chosen file", (onUse) => <DropPicked name="a.txt" sizeLabel="" changeLabel="Change" onClear={onUse} />],
])("what is pressed in a %s isn't pressed on what lies under it", (_what, element) => {
  const [onUse, onPage] = [vi.fn(), vi.fn()];
  render(
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for the page
    // biome-ignore lint/a11y/useKeyWithClickEvents: stands for the page
    <div onClick={onPage}>{element(onUse)}</div>,
  );
  // Takes the first button in the document, so a new row must put the button that calls onUse
  // before any other.
  click(document.querySelector("button")!);
  // Both counts matter: a click that reached nothing at all would also leave the page at 0.
  expect([onUse.mock.calls.length, onPage.mock.calls.length]).toEqual([1, 0]);
});

test("what has a paper of its own keeps it on another one", () => {
  const paperOn = (ground: Paper, paper?: Paper) => {
    render(
      <PaperContext value={ground}>
        <DrawerHeader title="Notes" paper={paper} />
      </PaperContext>,
    );
    // The function renders once per call, and headers of earlier calls may still be in the
    // document, so the last one is read.
    return [...document.querySelectorAll<HTMLElement>("[data-testid=drawer-header]")].at(-1)?.dataset.paper;
  };
  // The first two cases set a paper against the opposite ground, and the header's own wins; the
  // last two set none and take the ground.
  expect([paperOn("light", "night"), paperOn("night", "light"), paperOn("light"), paperOn("night")]).toEqual([
    "night",
    "light",
    "light",
    "night",
  ]);
});
