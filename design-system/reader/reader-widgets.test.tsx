// @vitest-environment happy-dom
import { act, type ReactElement } from "react";
import { expect, test, vi } from "vitest";
import { SlidePanel } from "../dialogs/SlidePanel.tsx";
import { splitMatches } from "../foundations/splitMatches.ts";
import { InkBar } from "../ink/InkBar.tsx";
import { AnchoredLayer } from "../interaction/AnchoredLayer.tsx";
import { DragLayer } from "../interaction/DragLayer.tsx";
import { hasOwnGesture } from "../interaction/useSwipe.ts";
import { SpellingStage } from "../review/SpellingStage.tsx";
import { SwatchLegend } from "../settings/SwatchLegend.tsx";
import { byTestId, click, press, render } from "../testing/render.ts";
import { MarginVocabList } from "../words/MarginVocabList.tsx";
import { ChatComposer, ChatList } from "./Chat.tsx";
import { ParagraphFixEditor, ParagraphFixPanel } from "./ParagraphFixEditor.tsx";
import { ReaderMenuItem, ReaderMenuSurface } from "./ReaderMenuSurface.tsx";
import { SearchField, SearchResultItem } from "./SearchOverlay.tsx";
import { SelectionToolbar, SelectionToolbarButton } from "./SelectionToolbar.tsx";
import { PageJumpText, TocJumpRow } from "./TocJumpRow.tsx";
import { TocRowRenameInput } from "./TocRow.tsx";
import { TocStageBar } from "./TocStageBar.tsx";

// Each case gives offsets into "Ein Traum" and the runs expected. Its nine characters put the
// space at 3 and the T at 4. Two touching hits, 0 to 3 and 3 to 4, stay two runs and leave "Traum"
// plain; no empty run may appear before, between or after hits.
test.each([
  ["no offsets", [], ["Ein Traum"]],
  ["a hit at the start", [{ start: 0, length: 3 }], ["[Ein]", " Traum"]],
  ["a hit at the end", [{ start: 4, length: 5 }], ["Ein ", "[Traum]"]],
  [
    "two hits side by side",
    [
      { start: 0, length: 3 },
      { start: 3, length: 1 },
    ],
    ["[Ein]", "[ ]", "Traum"],
  ],
])("a snippet with %s", (_what, offsets, runs) => {
  expect(splitMatches("Ein Traum", offsets).map(({ text, hit }) => (hit ? `[${text}]` : text))).toEqual(runs);
});

// Of these presses only the plain Enter sends: with Shift it belongs to a line break, and during
// composition it confirms the character.
test.each([
  ["Enter", {}, 1],
  ["Enter", { shiftKey: true }, 0],
  ["Enter", { isComposing: true }, 0],
  ["a", {}, 0],
])("%s with %j in the chat sends %i times", (key, init, times) => {
  const onSubmit = vi.fn();
  render(
    <ChatComposer
      value="Warum?"
      onChange={vi.fn()}
      onSubmit={onSubmit}
      placeholder=""
      sendLabel=""
      inputTestId="input"
    />,
  );
  // The field has the focus at once, as a chat is opened to ask something.
  expect(document.activeElement).toBe(byTestId("input"));
  press(byTestId("input"), key, init);
  expect(onSubmit).toHaveBeenCalledTimes(times);
});

test("the search field steps with Enter and closes with Escape, but not while a character is composed", () => {
  const calls: string[] = [];
  render(
    <SearchField
      query="猫"
      onQueryChange={vi.fn()}
      placeholder=""
      labels={{ prev: "", next: "", close: "" }}
      onPrev={() => calls.push("prev")}
      onNext={() => calls.push("next")}
      onClose={() => calls.push("close")}
    />,
  );
  // The composing round comes first and must add nothing. If its keys got through, "next" and
  // "close" would each stand in the list twice.
  for (const isComposing of [true, false]) {
    for (const key of ["Enter", "a", "Escape"]) press(byTestId("search-input"), key, { isComposing });
  }
  expect(calls).toEqual(["next", "close"]);
  for (const button of ["prev", "next", "close"]) click(byTestId(`search-${button}`));
  expect(calls.slice(2)).toEqual(["prev", "next", "close"]);
});

test("a line of the contents has the keys of a button", () => {
  const onClick = vi.fn();
  render(<TocJumpRow title="I" level={1} onClick={onClick} />);
  for (const key of ["Enter", " ", "a", "ArrowDown"]) press(byTestId("toc-entry"), key);
  expect(onClick).toHaveBeenCalledTimes(2);
});

test("a conversation follows its end unless one has scrolled back, until the next question", () => {
  const list = (newest: string, answer: string) => (
    <ChatList testId="list" newest={newest}>
      {answer}
    </ChatList>
  );
  const { rerender } = render(list("q1", ""));
  const element = byTestId("list");
  // happy-dom lays nothing out, so the sizes are set by hand: 900 high in a window of 300, which
  // puts the end of scrolling at 600 in a real browser.
  Object.defineProperties(element, { scrollHeight: { value: 900 }, clientHeight: { value: 300 } });
  // Draws the list again with this question and answer, then reads where it stands. Calls build on
  // each other, as the same element keeps its scroll position.
  const topAfter = (newest: string, answer: string) => {
    rerender(list(newest, answer));
    return element.scrollTop;
  };
  // The list is sent to its full height, and the limit is left to the browser; here nothing cuts
  // it down to 600, hence 900.
  expect(topAfter("q1", "Er")).toBe(900);
  element.scrollTop = 100;
  act(() => void element.dispatchEvent(new Event("scroll")));
  // The calls run from left to right: more text for q1 leaves the list at 100, then the new
  // question q2 takes it to the end again.
  expect([topAfter("q1", "Er ging"), topAfter("q2", "")]).toEqual([100, 900]);
  // A list that is scrolled to within a line of its end counts as read to the end.
  element.scrollTop = 580;
  // 900 less 300 less 580 leaves 20 pixels, near enough to be followed. The event tells the list
  // of the new position, and `act` lets its effects finish before the next render.
  act(() => void element.dispatchEvent(new Event("scroll")));
  expect(topAfter("q2", "Weil")).toBe(900);
});

test("a chapter's new name and a corrected paragraph outlast the keys that end the composition of a character", () => {
  const calls: unknown[] = [];
  const none = () => {};
  const texts = { title: "", cancelLabel: "", saveLabel: "" };
  const onEscape = () => calls.push("fix given up");
  render(
    <>
      <TocRowRenameInput testId="name" value="第一章" onChange={none} onEnd={(isGivenUp) => calls.push(isGivenUp)} />
      <ParagraphFixPanel {...texts} text="猫" onTextChange={none} onClose={none} onSave={none} onEscape={onEscape} />
    </>,
  );
  // The old name is selected, so that typing replaces it.
  const { selectionStart, selectionEnd } = byTestId<HTMLInputElement>("name");
  expect([selectionStart, selectionEnd]).toEqual([0, 3]);
  // While a character is composed, none of the keys may count. In the second round Enter ends the
  // name with false, and Escape first ends it with true and then gives the paragraph up. Enter in
  // the paragraph adds nothing, and neither does the letter.
  for (const isComposing of [true, false]) {
    for (const key of ["a", "Enter", "Escape"]) {
      press(byTestId("name"), key, { isComposing });
      press(byTestId("paragraph-fix-textarea"), key, { isComposing });
    }
  }
  expect(calls).toEqual([false, true, "fix given up"]);
});

test("whoever corrects a paragraph goes on with it while the book gets new pages", () => {
  const none = () => {};
  const panel = { title: "", cancelLabel: "", saveLabel: "", onTextChange: none, onClose: none, onSave: none };
  render(<ParagraphFixEditor {...panel} text="Es war" fixing repaginating toastLabel="New pages" />);
  expect(byTestId<HTMLTextAreaElement>("paragraph-fix-textarea").value).toBe("Es war");
  expect(byTestId("repaginating-toast").textContent).toBe("New pages");
});

test("what lies over the text leaves the selection alone, and a printed page number turns to its page only", () => {
  const calls: string[] = [];
  render(
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for the page
    // biome-ignore lint/a11y/useKeyWithClickEvents: stands for the page
    <div onClick={() => calls.push("page")}>
      <SelectionToolbar />
      <PageJumpText label="S. 12" onJump={() => calls.push("jump")} />
    </div>,
  );
  // `cancelable` is needed, as `preventDefault` has no effect on an event without it and the check
  // would fail. `bubbles` lets React's listener at the root see the event.
  const pressed = new MouseEvent("mousedown", { bubbles: true, cancelable: true });
  byTestId("selection-toolbar").dispatchEvent(pressed);
  expect(pressed.defaultPrevented).toBe(true);
  click(document.querySelector<HTMLElement>(".page-jump-text")!);
  expect(calls).toEqual(["jump"]);
});

test("a button for a selection that shows its icon alone has its name all the same", () => {
  const button = (small: boolean) => <SelectionToolbarButton testId="note" label="Note" small={small} />;
  const { rerender } = render(button(false));
  const names = () => [
    byTestId("note").textContent,
    byTestId("note").title,
    byTestId("note").getAttribute("aria-label"),
  ];
  // With its text shown, the button needs no tooltip or label: `title` reads as an empty string
  // when the attribute is missing, `getAttribute` as null.
  expect(names()).toEqual(["Note", "", null]);
  rerender(button(true));
  expect(names()).toEqual(["", "Note", "Note"]);
});

test("the arrow keys walk through a menu as soon as it is open, but not away from a field in it", () => {
  const items = ["toc", "notes"].map((name) => (
    <ReaderMenuItem key={name} testId={name} icon="list" label={name} onClick={vi.fn()} />
  ));
  render(
    <ReaderMenuSurface
      testId="menu"
      userName="Ann"
      footer={
        <>
          <input data-testid="field" />
          <textarea data-testid="note" />
        </>
      }
    >
      {items}
    </ReaderMenuSurface>,
  );
  // Sends the key to whatever has the focus, so a call goes on from where the one before ended.
  const focusAfter = (key: string) => {
    const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
    act(() => void document.activeElement!.dispatchEvent(event));
    // An event that isn't prevented would scroll the page as well.
    return [(document.activeElement as HTMLElement).dataset.testid, event.defaultPrevented];
  };
  expect(document.activeElement).toBe(byTestId("menu"));
  expect(byTestId("menu").textContent).toBe("Anntocnotes");
  expect(["ArrowDown", "ArrowDown", "Home"].map(focusAfter)).toEqual([
    ["toc", true],
    ["notes", true],
    ["toc", true],
  ]);
  // In a field, Home belongs to the caret: the focus stays and the event isn't prevented.
  for (const field of ["field", "note"]) {
    byTestId(field).focus();
    expect(focusAfter("Home")).toEqual([field, false]);
  }
});

test.each<[string, ReactElement]>([
  [
    "a menu",
    <ReaderMenuSurface key="" testId="menu">
      {[]}
    </ReaderMenuSurface>,
  ],
  [
    "the pen's bar",
    <InkBar
      key=""
      tool="pen"
      colors={["#111111", "#222222"]}
      value="#111111"
      labels={{ pen: "Pen", highlighter: "Highlighter", done: "Done" }}
      onTool={vi.fn()}
      onColor={vi.fn()}
      onDone={vi.fn()}
    />,
  ],
])("whoever leaves %s is back at the button that opened it", (_what, over) => {
  const page = (isOpen: boolean) => (
    <>
      <button type="button" data-testid="opener" />
      {isOpen && over}
    </>
  );
  const { rerender } = render(page(false));
  // The opener has to have the focus before the layer appears, since that is where the focus must
  // return.
  byTestId("opener").focus();
  rerender(page(true));
  // Puts the focus inside the layer. The opener also matches but comes first in the document, so
  // the last match is the menu itself or the bar's last button.
  [...document.querySelectorAll<HTMLElement>("[role=menu], button")].at(-1)!.focus();
  rerender(page(false));
  expect(document.activeElement).toBe(byTestId("opener"));
});

test("a passage marks what was looked for, and says how often it was hit when that was more than once", () => {
  // The offsets cover 3 to 7. With the default empty snippet they lie past its end and must add no
  // text; in "im Wald" they cut out "Wald".
  const hits = (hitCount: number, snippet = "") => {
    const matchOffsets = [{ start: 3, length: 4 }];
    return <SearchResultItem {...{ snippet, matchOffsets, sourceLabel: "p. 3", hitCount, onSelect() {} }} />;
  };
  const { rerender } = render(hits(1));
  expect(byTestId("search-result-item").textContent).toBe("p. 3");
  rerender(hits(2));
  expect(byTestId("search-result-item").textContent).toBe("p. 3×2");
  rerender(hits(1, "im Wald"));
  expect(document.querySelector("mark")?.textContent).toBe("Wald");
});

test("a word that is spelled shows the letters that were typed, and no more", () => {
  const none = { prompt: "", checkLabel: "", onCheck() {} };
  const { rerender } = render(<SpellingStage {...none} word="Wald" typedCount={2} showSlots />);
  expect(document.body.textContent).toBe("Wa");
  // The first character takes two UTF-16 units. One typed letter must show it whole, so letters
  // are to be counted by code point, not by string index.
  rerender(<SpellingStage {...none} word="𠮷野家" typedCount={1} showSlots />);
  expect(document.body.textContent).toBe("𠮷");
});

test("a word beside the page that is to be recalled isn't read out either", () => {
  const rows = [
    { n: "1", word: "Wald", gloss: "forest", covered: true },
    { n: "1", word: "See", gloss: "lake" },
  ];
  render(<MarginVocabList label="Words" rows={rows} />);
  const words = [...document.querySelectorAll("[data-testid=margin-vocab-word]")];
  // The covered word stays in the document text, so `aria-hidden` is what keeps it from being read
  // out; the open word has no such attribute.
  expect(words.map((word) => [word.textContent, word.getAttribute("aria-hidden")])).toEqual([
    ["Wald", "true"],
    ["See", null],
  ]);
});

const none = () => {};
/**
 * Serves both the chapter bar and the correction panel, which take different names from it.
 */
const texts = { title: "", cancelLabel: "", saveLabel: "", quote: "", confirmLabel: "" };
test.each<[string, ReactElement]>([
  ["panel", <SlidePanel key="" />],
  ["floating window", <DragLayer key="" />],
  ["card at a word", <AnchoredLayer key="" />],
  ["bar for a selection", <SelectionToolbar key="" />],
  ["bar for a chapter", <TocStageBar key="" {...texts} onConfirm={none} onCancel={none} />],
  ["correction", <ParagraphFixPanel key="" {...texts} text="" onTextChange={none} onClose={none} onSave={none} />],
  ["legend", <SwatchLegend key="" items={[]} onToggle={none} />],
  ["printed page number", <PageJumpText key="" label="S. 12" onJump={none} />],
])("a swipe over a %s turns no page", (_what, element) => {
  render(element);
  // The first match in document order is tested. The class is named as well because the printed
  // page number has no test id.
  expect(hasOwnGesture(document.querySelector("[data-testid], .page-jump-text"))).toBe(true);
});
