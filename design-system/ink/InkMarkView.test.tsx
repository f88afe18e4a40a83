// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { hasOwnGesture } from "../interaction/useSwipe.ts";
import { byTestId, click, pointer, render } from "../testing/render.ts";
import { InkMarkView, type InkMarkViewProps } from "./InkMarkView.tsx";

/**
 * Two lines of one mark, chosen so that the results can be told apart: it begins at x 300 and ends
 * at 0 + 70 = 70. The first line's y of 10 is less than the 52 px that the bar needs above it.
 */
const [first, last] = [
  { x: 300, y: 10, w: 40, h: 20 },
  { x: 0, y: 60, w: 70, h: 20 },
];
/**
 * A plain object, so `mark` is inferred as a string and not as an `InkMarkKind`; that is why it is
 * cast wherever it is spread.
 */
const mark = { mark: "circle", ink: "red", rects: [first, last], labels: { select: "Select", handwritten: "Note" } };
/**
 * `more` is spread last and so wins over the defaults. A later `rerender` doesn't remember it:
 * props that aren't passed again are gone.
 */
const show = (more: Partial<InkMarkViewProps>) => render(<InkMarkView {...(mark as InkMarkViewProps)} {...more} />);
const all = (testId: string) => [...document.querySelectorAll<HTMLElement>(`[data-testid=${testId}]`)];
/**
 * Reads the variables from the inline style, because the test environment does no layout that
 * could be measured.
 */
const placeOf = ({ style }: HTMLElement) => ["x", "y"].map((side) => style.getPropertyValue(`--ink-${side}`));

test("a mark over two lines has its handles where it begins and ends, and its bar where there is room", () => {
  const none = () => {};
  const labels = { note: "Note", lookUp: "Look up", remove: "Remove" };
  const actions = { onColor: none, onHandleDown: none, onDelete: none, labels };
  const selection = { ends: { start: true, end: true }, pick: [], colors: [], ...actions };
  // `onNote` is left out of the selection on purpose, for the check further down that its button
  // is missing.
  const { rerender } = show({ noted: true, selection });
  expect(placeOf(byTestId("ink-handle-start"))).toEqual(["300px", "10px"]);
  // The right edge of the last line, 0 + 70, and not its left one.
  expect(placeOf(byTestId("ink-handle-end"))).toEqual(["70px", "60px"]);
  // Over two lines the loop is made of a head and a tail, which must have different paths.
  const [head, tail] = all("ink-mark-loop").map((loop) => loop.innerHTML);
  expect(head).not.toBe(tail);
  // The position is on the parent of each part. The badge belongs to the last line in any case;
  // the bar is there only because 10 is less than 52.
  for (const part of ["ink-mark-bar", "ink-mark-badge"]) {
    expect(placeOf(byTestId(part).parentElement!)).toEqual(["0px", "60px"]);
  }
  expect(all("ink-note")).toEqual([]);
  // Moved down by 100, the first line is at y 110, which leaves room above it, so the bar goes
  // back to the first line.
  const lower = [first, last].map((rect) => ({ ...rect, y: rect.y + 100 }));
  rerender(<InkMarkView {...(mark as InkMarkViewProps)} rects={lower} selection={selection} />);
  expect(placeOf(byTestId("ink-mark-bar").parentElement!)).toEqual(["300px", "110px"]);
});

test("a mark that goes on from one page to another has only the handles of its ends here, and a link has none", () => {
  const none = () => {};
  const labels = { note: "Note", lookUp: "Look up", remove: "Remove" };
  const actions = { onColor: none, onHandleDown: none, onDelete: none, labels };
  // Uses `rerender`, which is declared further down. That works because `handles` is first called
  // after the declaration has run.
  const handles = (kind: InkMarkViewProps["mark"], start: boolean, end: boolean) => {
    const selection = { ends: { start, end }, pick: [], colors: [], ...actions };
    rerender(<InkMarkView {...(mark as InkMarkViewProps)} mark={kind} selection={selection} />);
    // This `end` is the name of a handle and hides the boolean parameter of the same name.
    return ["start", "end"].filter((end) => all(`ink-handle-${end}`).length > 0);
  };
  const { rerender } = show({});
  expect(handles("circle", true, false)).toEqual(["start"]);
  expect(handles("circle", false, true)).toEqual(["end"]);
  expect(handles("link", true, true)).toEqual([]);
  // Its lines aren't measured yet.
  const selection = { ends: { start: true, end: true }, pick: [], colors: [], ...actions };
  // The selection is given in full, so it is the empty `rects` alone that keep the bar away.
  rerender(<InkMarkView {...(mark as InkMarkViewProps)} rects={[]} selection={selection} />);
  expect(all("ink-mark-bar")).toEqual([]);
});

test("a mark that is pressed tells where in the window, and one that can't be chosen isn't in the way of Tab", () => {
  const onSelect = vi.fn();
  const { rerender } = show({ onSelect });
  // The event has to bubble, since React listens at the root and not on the button itself.
  const press = { bubbles: true, clientX: 310, clientY: 25 };
  byTestId("ink-mark-hit").dispatchEvent(new MouseEvent("click", press));
  expect(onSelect.mock.calls).toEqual([[{ x: 310, y: 25 }]]);
  // Rendered without `onSelect`, which disables the button and so takes it out of the Tab order.
  rerender(<InkMarkView {...(mark as InkMarkViewProps)} />);
  expect(byTestId<HTMLButtonElement>("ink-mark-hit").disabled).toBe(true);
});

test("a circle over three lines is open where it goes on", () => {
  // Three lines are the fewest that use all of head, mid and tail.
  const { rerender } = show({ rects: [first, last, { ...last, y: 110 }] });
  const pieces = new Set(all("ink-mark-loop").map((loop) => loop.innerHTML));
  expect(pieces.size).toBe(3);
  // Looks for paths that don't begin with a move command. Path data has to start with one, or
  // nothing is drawn.
  expect([...document.querySelectorAll("[data-testid=ink-mark-loop] path:not([d^=M])")]).toEqual([]);
  rerender(<InkMarkView {...(mark as InkMarkViewProps)} rects={[first]} />);
  // A single line takes the closed loop, which must not be equal to one of the three open pieces.
  expect(pieces.has(byTestId("ink-mark-loop").innerHTML)).toBe(false);
  // A mark may cover two pieces of one line.
  rerender(<InkMarkView {...(mark as InkMarkViewProps)} rects={[last, { ...last, x: 90 }]} />);
  // Both pieces have y 60, so a React key made of y alone would clash here.
  expect(all("ink-mark-loop").map(placeOf)).toEqual([
    ["0px", "60px"],
    ["90px", "60px"],
  ]);
});

test("what is pressed on a mark doesn't turn the page under it", () => {
  // One log for all the callbacks, so that the final comparison checks their order as well as
  // which of them ran.
  const done: string[] = [];
  const note = (what: string) => () => void done.push(what);
  const onPage = vi.fn();
  // Stands for the page: a click that isn't stopped on the mark would bubble up to here.
  document.body.addEventListener("click", onPage);
  const labels = { note: "Note", lookUp: "Look up", remove: "Remove" };
  const onHandleDown = (end: string) => done.push(`from the ${end}`);
  const actions = { onColor: note("color"), onHandleDown, onDelete: note("delete"), labels };
  show({
    onSelect: note("select"),
    selection: { ends: { start: true, end: true }, pick: [], colors: [], ...actions, onLookup: note("look up") },
    recall: {
      hidden: false,
      answer: "",
      onReveal: note("reveal"),
      onLook: note("look"),
      onEye: note("cover"),
      labels: { cover: "Answer", look: "Look", show: "Show", hide: "Hide" },
    },
  });
  // The word isn't covered, so the eye offers to hide it.
  expect(byTestId("ink-mark-eye").title).toBe("Hide");
  // A swipe that begins on a mark turns the page.
  expect(["ink-mark-hit", "ink-mark-look", "ink-mark-bar"].map((part) => hasOwnGesture(byTestId(part)))).toEqual([
    false,
    false,
    true,
  ]);
  // The order of these clicks is the order expected in the log. There is no cover to click, as
  // `hidden` is false, and no colour, as the palette is empty.
  for (const part of ["ink-mark-hit", "ink-lookup", "ink-delete", "ink-mark-look", "ink-mark-eye"]) {
    click(byTestId(part));
  }
  // The body is shared with the other tests, so the listener must not outlive this one.
  document.body.removeEventListener("click", onPage);
  for (const end of ["start", "end"]) pointer(byTestId(`ink-handle-${end}`), "pointerdown", 0, 0);
  // "reveal" and "color" don't appear, because nothing that calls them was pressed.
  expect(done).toEqual(["select", "look up", "delete", "look", "cover", "from the start", "from the end"]);
  expect(onPage).not.toHaveBeenCalled();
});

test("a covered mark shows what was answered once, and is uncovered by a click that the page doesn't get", () => {
  const onReveal = vi.fn();
  const onPage = vi.fn();
  document.body.addEventListener("click", onPage, { once: true });
  const labels = { cover: "Answer", look: "Look", show: "Show", hide: "Hide" };
  const { rerender } = show({ mark: "vocab", recall: { hidden: true, answer: "Wald", onReveal, labels } });
  // A word of the vocabulary is no mark that could be edited.
  expect(all("ink-mark-hit")).toEqual([]);
  // Each line has its own cover, but the answer is written only on the first, so the second is
  // empty.
  expect(all("ink-mark-cover").map(({ textContent }) => textContent)).toEqual(["Wald", ""]);
  // `recall` has no `onEye`, and without it no eye is drawn.
  expect(all("ink-mark-eye")).toEqual([]);
  // The second, empty cover is pressed, to show that each line uncovers the word.
  click(all("ink-mark-cover")[1]!);
  expect([onReveal.mock.calls.length, onPage.mock.calls.length]).toEqual([1, 0]);
  const recall = { hidden: false, answer: "Wald", onReveal, labels };
  rerender(<InkMarkView {...(mark as InkMarkViewProps)} mark="vocab" recall={recall} />);
  expect(all("ink-mark-cover")).toEqual([]);
});
