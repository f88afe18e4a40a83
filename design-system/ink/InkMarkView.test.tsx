// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { byTestId, click, render } from "../testing/render.ts";
import { InkMarkView, type InkMarkViewProps } from "./InkMarkView.tsx";

const [first, last] = [
  { x: 300, y: 10, w: 40, h: 20 },
  { x: 0, y: 40, w: 70, h: 20 },
];
const mark = { mark: "circle", ink: "red", rects: [first, last], labels: { select: "Select", handwritten: "Note" } };
const show = (more: Partial<InkMarkViewProps>) => render(<InkMarkView {...(mark as InkMarkViewProps)} {...more} />);
const all = (testId: string) => [...document.querySelectorAll<HTMLElement>(`[data-testid=${testId}]`)];
const placeOf = ({ style }: HTMLElement) => ["x", "y"].map((side) => style.getPropertyValue(`--ink-${side}`));

test("a mark over two lines has its handles where it begins and ends, and its bar where there is room", () => {
  const none = () => {};
  const labels = { note: "Note", lookUp: "Look up", remove: "Remove" };
  const actions = { onColor: none, onHandleDown: none, onDelete: none, labels };
  show({ noted: true, selection: { ends: { start: true, end: true }, pick: [], colors: [], ...actions } });
  expect(placeOf(byTestId("ink-handle-start"))).toEqual(["300px", "10px"]);
  expect(placeOf(byTestId("ink-handle-end"))).toEqual(["70px", "40px"]);
  const [head, tail] = all("ink-mark-loop").map((loop) => loop.innerHTML);
  expect(head).not.toBe(tail);
  for (const part of ["ink-mark-bar", "ink-mark-badge"]) {
    expect(placeOf(byTestId(part).parentElement!)).toEqual(["0px", "40px"]);
  }
  expect(all("ink-note")).toEqual([]);
});

test("a covered mark shows what was answered once, and is uncovered by a click that the page doesn't get", () => {
  const onReveal = vi.fn();
  const onPage = vi.fn();
  document.body.addEventListener("click", onPage, { once: true });
  const labels = { cover: "Answer", look: "Look", show: "Show", hide: "Hide" };
  show({ recall: { hidden: true, answer: "Wald", onReveal, labels } });
  expect(all("ink-mark-cover").map(({ textContent }) => textContent)).toEqual(["Wald", ""]);
  expect(all("ink-mark-eye")).toEqual([]);
  click(all("ink-mark-cover")[1]!);
  expect([onReveal.mock.calls.length, onPage.mock.calls.length]).toEqual([1, 0]);
});
