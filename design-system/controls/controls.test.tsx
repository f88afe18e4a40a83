// @vitest-environment happy-dom
import { act, createRef, type ReactElement } from "react";
import { expect, test, vi } from "vitest";
import { AuthPasswordField } from "../auth/AuthPasswordField.tsx";
import { AuthProviders } from "../auth/AuthProviders.tsx";
import { AuthTextField } from "../auth/AuthTextField.tsx";
import { BookMetadataInput } from "../book-settings/BookMetadataEditor.tsx";
import { DialogFooter } from "../dialogs/DialogFooter.tsx";
import { ModalShell } from "../dialogs/ModalShell.tsx";
import { Button } from "../foundations/Button.tsx";
import { RoundIconButton } from "../foundations/RoundIconButton.tsx";
import { KeyField } from "../onboarding/KeyField.tsx";
import { PageHeading } from "../pages/PageHeading.tsx";
import { ChatComposer } from "../reader/Chat.tsx";
import { FloatingBarButton } from "../reader/FloatingBar.tsx";
import { ParagraphFixPanel } from "../reader/ParagraphFixEditor.tsx";
import { SearchField } from "../reader/SearchOverlay.tsx";
import { TocRowRenameInput } from "../reader/TocRow.tsx";
import { LibraryAddBtn } from "../shelf/LibraryCard.tsx";
import { ShelfToolbar } from "../shelf/ShelfToolbar.tsx";
import { byTestId, click, pointer, press, render, type } from "../testing/render.ts";
import { CountedTextarea } from "./CountedTextarea.tsx";
import { EditableTitle, type EditableTitleHandle } from "./EditableTitle.tsx";
import { EntryRow } from "./EntryRow.tsx";
import { ExpandableText } from "./ExpandableText.tsx";
import { FolioPager } from "./FolioPager.tsx";
import { IconDropdown } from "./IconDropdown.tsx";
import { LocaleSwitcher } from "./LocaleSwitcher.tsx";
import { PageIndicator } from "./PageIndicator.tsx";
import { SearchBox } from "./SearchBox.tsx";
import { SegmentedControl } from "./SegmentedControl.tsx";
import { StepTrack } from "./StepTrack.tsx";
import { UnderlineInput } from "./UnderlineInput.tsx";

/**
 * What the shelf's toolbar needs for its search. The row for the narrow shelf spreads it and adds
 * onAdd, the only handler that is watched there.
 */
const SEARCH = { value: "", onChange: () => {}, placeholder: "" };

// A row holds a name for the title and a function that builds the element, so that one component
// can be shown busy and then idle with the same handler. The shorthand { busy, onClick } works
// where the props have these names; LibraryAddBtn calls its handler onAdd and gets it by hand.
test.each<[string, (busy: boolean, onClick: () => void) => ReactElement]>([
  ["button", (busy, onClick) => <Button {...{ busy, onClick }} />],
  ["round button", (busy, onClick) => <RoundIconButton iconUrl="" ariaLabel="" {...{ busy, onClick }} />],
  ["button over the page", (busy, onClick) => <FloatingBarButton {...{ busy, onClick }} />],
  ["button of the catalog", (busy, onClick) => <LibraryAddBtn label="" busy={busy} onAdd={onClick} />],
])("a busy %s ignores clicks", (_which, element) => {
  const onClick = vi.fn();
  const { rerender } = render(element(true, onClick));
  const button = document.querySelector("button")!;
  click(button);
  // Both are compared at once: a button that ignores the click but doesn't announce that it is
  // busy fails too.
  expect([button.getAttribute("aria-busy"), onClick.mock.calls]).toEqual(["true", []]);
  // The same button goes on, found before the change and not looked up again. One call at the end
  // also proves that the click made while it was busy wasn't saved up and carried out later.
  rerender(element(false, onClick));
  click(button);
  expect(onClick).toHaveBeenCalledOnce();
});

// The second column is the test id to click and also stands in the title, where it tells the two
// headings apart. "page-action-print" isn't passed in anywhere: it follows from the label "Print",
// so a new label needs a new id here.
test.each<[string, string, (onUse: () => void) => ReactElement]>([
  ["a bookmark", "a", (onUse) => <EntryRow title="" action={{ icon: null, label: "", onClick: onUse, testId: "a" }} />],
  ["a heading", "page-heading-back", (onUse) => <PageHeading title="" onBack={onUse} />],
  ["a heading", "page-action-print", (onUse) => <PageHeading title="" actions={[{ label: "Print", go: onUse }]} />],
  ["the narrow shelf", "bookshelf-upload", (onUse) => <ShelfToolbar compact search={{ ...SEARCH, onAdd: onUse }} />],
])("the button that %s has beside it (%s) does what it is there for", (_what, testId, element) => {
  const onUse = vi.fn();
  render(element(onUse));
  click(byTestId(testId));
  expect(onUse).toHaveBeenCalledOnce();
});

/**
 * Fills in handlers that a component gets but the test doesn't watch.
 */
const none = () => {};
/**
 * Shared by the fields for name and password, and by the test that shows the password. Value and
 * onChange are missing on purpose, as those tests add their own.
 */
const field = { id: "a", label: "", placeholder: "", testId: "field" };
const meta = { label: "", testId: "field" };
const fix = { title: "", cancelLabel: "", saveLabel: "", onClose: none, onSave: none };
const search = {
  placeholder: "",
  labels: { prev: "", next: "", close: "" },
  onPrev: none,
  onNext: none,
  onClose: none,
};

// The functions name their parameters after the props of the component, such as text and
// onTextChange or query and onQueryChange, so that the shorthand spread hands them over under the
// right names. A renamed parameter would pass a prop the component doesn't know.
test.each<[string, (value: string, onChange: (value: string) => void) => ReactElement]>([
  ["search", (value, onChange) => <SearchBox {...{ value, onChange, placeholder: "" }} />],
  ["note", (value, onChange) => <CountedTextarea {...{ value, onChange, maxLength: 99 }} />],
  ["answer", (value, onChange) => <UnderlineInput {...{ value, onChange, onEnter: none }} />],
  ["name", (value, onChange) => <AuthTextField {...{ value, onChange, ...field }} />],
  ["password", (value, onChange) => <AuthPasswordField {...{ value, onChange, ...field }} />],
  ["key", (value, onChange) => <KeyField {...{ value, onChange }} />],
  ["book's field", (value, onChange) => <BookMetadataInput field={{ value, onChange, ...meta }} />],
  ["correction", (text, onTextChange) => <ParagraphFixPanel {...{ text, onTextChange, ...fix }} />],
  ["search in the book", (query, onQueryChange) => <SearchField {...{ query, onQueryChange, ...search }} />],
  ["chapter's name", (value, onChange) => <TocRowRenameInput {...{ value, onChange }} />],
  [
    "question",
    (value, onChange) => <ChatComposer {...{ value, onChange, onSubmit: none, placeholder: "", sendLabel: "" }} />,
  ],
])("a %s is handed on as it was typed, and what its owner makes of it is shown", (_what, element) => {
  const onChange = vi.fn();
  const { rerender } = render(element("before", onChange));
  const input = document.querySelector<HTMLInputElement>("input, textarea")!;
  // The blanks at both ends matter: a field that trims what it reports fails here. The expected
  // list has one entry, so reporting the same input twice fails as well.
  type(input, " as typed ");
  expect(onChange.mock.calls).toEqual([[" as typed "]]);
  // The owner answers with a text that differs from the typed one, and the field has to show the
  // owner's. The input is still the element found at the start, so a field that was mounted anew,
  // and had lost focus and caret by it, would fail too.
  rerender(element("after", onChange));
  expect(input.value).toBe("after");
});

test("a password is shown as long as that is wanted, and the button says so", () => {
  render(<AuthPasswordField {...field} value="secret" onChange={none} />);
  const button = document.querySelector("button")!;
  // Two clicks on the same button, with a look after each: the first shows the password, the
  // second hides it again. The type of the field and aria-pressed are read together, as they must
  // never disagree.
  const shown = [1, 2].map(() => {
    click(button);
    return [document.querySelector("input")!.type, button.getAttribute("aria-pressed")];
  });
  expect(shown).toEqual([
    ["text", "true"],
    ["password", "false"],
  ]);
});

test("each provider's button leads to that provider", () => {
  const chosen: string[] = [];
  const providers = ["google", "github"].map((id) => ({ id, label: id, onClick: () => chosen.push(id) }));
  render(<AuthProviders providers={providers} />);
  // Clicked in the reverse of the order in which they are given. If the handlers went by position
  // and not by provider, the list would begin with google.
  for (const id of ["github", "google"]) click(byTestId(`auth-provider-${id}`));
  expect(chosen).toEqual(["github", "google"]);
});

test("a long text opens and closes", () => {
  render(<ExpandableText text="Short" expandedText="All of it" moreLabel="More" lessLabel="Less" />);
  const button = document.querySelector("button")!;
  // textContent joins the text and the label of the button without a gap, hence "All of itLess".
  // The label names what the next click does, while aria-expanded tells the present state.
  const shown = [1, 2].map(() => {
    click(button);
    return [byTestId("expandable-text").textContent, button.getAttribute("aria-expanded")];
  });
  expect(shown).toEqual([
    ["All of itLess", "true"],
    ["ShortMore", "false"],
  ]);
});

test("a button can be a link", () => {
  render(
    <Button asChild variant="outline" glyph>
      <a href="/voices">Voices</a>
    </Button>,
  );
  const link = document.querySelector("a");
  // With asChild the link itself gets the class and the data attributes of the button. The class
  // is compared as a whole, so variant and glyph mustn't add one of their own; the variant shows
  // in data-variant.
  expect([link?.className, link?.dataset.variant, link?.textContent]).toEqual(["btn corvane-ia", "outline", "Voices"]);
  // No button may remain around the link, since HTML doesn't allow one interactive element inside
  // another.
  expect(document.querySelector("button")).toBeNull();
});

test.each([
  ["12abc", "Enter", [[12]]],
  ["3.7", "Enter", [[3]]],
  ["abc", "Enter", []],
  ["40", "Escape", []],
])("page field: %s and %s", (typed, key, calls) => {
  const onGoToPage = vi.fn();
  render(<PageIndicator currentPage={7} totalPages={90} onGoToPage={onGoToPage} inputTestId="jump" />);
  click(byTestId("page-indicator"));
  const input = byTestId<HTMLInputElement>("jump");
  // The number is selected, so that typing replaces it.
  expect([input.selectionStart, input.selectionEnd]).toEqual([0, 1]);
  type(input, typed);
  press(input, key);
  expect(onGoToPage.mock.calls).toEqual(calls);
  // The indicator says 7 even after a jump to 12, because the owner in this test never passes a
  // new currentPage. The component doesn't run ahead of its owner.
  expect(byTestId("page-indicator").textContent).toBe("7 / 90");
  // After the jump the focus isn't on the indicator: whoever goes to a page wants to read there.
  expect(document.activeElement === byTestId("page-indicator")).toBe(calls.length === 0);
});

test("the page field outlasts a composition, and goes without a jump when it is left by a press elsewhere", () => {
  const onGoToPage = vi.fn();
  render(<PageIndicator currentPage={7} totalPages={90} onGoToPage={onGoToPage} inputTestId="jump" />);
  click(byTestId("page-indicator"));
  type(byTestId<HTMLInputElement>("jump"), "12");
  // This Enter belongs to the input method, which uses it to confirm a character. If the field
  // took it for its own, onGoToPage would have been called with 12.
  press(byTestId("jump"), "Enter", { isComposing: true });
  // Leaving the field drops the number, unlike the title in place, which keeps what was typed when
  // its field loses the focus.
  act(() => byTestId("jump").blur());
  expect(byTestId("page-indicator").textContent).toBe("7 / 90");
  expect(onGoToPage).not.toHaveBeenCalled();
});

test("as long as the pages aren't known, none can be asked for", () => {
  render(<PageIndicator currentPage={0} totalPages={0} onGoToPage={vi.fn()} inputTestId="jump" />);
  // With a total of 0 the click mustn't lead to a page field; the dashes have to be there after it
  // as before.
  click(byTestId("page-indicator"));
  expect(byTestId("page-indicator").textContent).toBe("— / —");
});

test("the page number that was once left with Escape doesn't take the focus at the next page", () => {
  // The second input is a place for the focus outside the indicator, and a new page arrives as a
  // changed prop, as it does when someone reads on.
  const reader = (page: number) => (
    <>
      <PageIndicator currentPage={page} totalPages={90} onGoToPage={vi.fn()} inputTestId="jump" />
      <input data-testid="search" />
    </>
  );
  const { rerender } = render(reader(7));
  click(byTestId("page-indicator"));
  // Escape gives the focus back to the indicator. That intention has to be used up right there: if
  // it were still pending when page 8 is rendered, it would pull the focus out of the search
  // field.
  press(byTestId("jump"), "Escape");
  byTestId("search").focus();
  rerender(reader(8));
  expect(document.activeElement).toBe(byTestId("search"));
});

// The title prints the typed text with %j, so that its blanks can be seen in quotes. A name is
// committed trimmed, and only if something is left and it differs from the old one: "  New " gives
// New, while three blanks, an unchanged Old and an Escape give no call.
test.each([
  ["  New ", "Enter", [["New"]]],
  ["   ", "Enter", []],
  ["Old", "Enter", []],
  ["New", "Escape", []],
])("title in place: %j and %s", (typed, key, calls) => {
  const onCommit = vi.fn();
  // Clicks on the title and in its field would bubble up to the card and open it. The title has to
  // stop them itself, and one that got through would be counted here.
  const onCard = vi.fn();
  render(
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for a card that is a link
    // biome-ignore lint/a11y/useKeyWithClickEvents: stands for a card that is a link
    <div onClick={onCard}>
      <EditableTitle title="Old" onCommit={onCommit} testId="title" />
    </div>,
  );
  click(byTestId("title"));
  // The title and the field that takes its place carry the same test id, so later steps look it up
  // again, and the tag name tells which of the two is there.
  const input = byTestId<HTMLInputElement>("title");
  click(input);
  type(input, typed);
  // The composing Enter must leave the field open; the key of the row comes after it and is the
  // one that ends the edit.
  press(input, "Enter", { isComposing: true });
  expect(byTestId("title").tagName).toBe("INPUT");
  press(input, key);
  expect(onCommit.mock.calls).toEqual(calls);
  // Old is shown even after New was committed, since the title comes from the owner, who changes
  // nothing here.
  expect(byTestId("title").textContent).toBe("Old");
  expect(document.activeElement).toBe(byTestId("title"));
  expect(onCard).not.toHaveBeenCalled();
  // Opened once more, the field begins with the title and not with the text left over from the
  // last edit.
  click(byTestId("title"));
  expect(byTestId<HTMLInputElement>("title").value).toBe("Old");
});

test("a title is changed once, though its field loses the focus too, and the next time from its new text", () => {
  const onCommit = vi.fn();
  const { rerender } = render(<EditableTitle title="Old" onCommit={onCommit} testId="title" />);
  click(byTestId("title"));
  const input = byTestId<HTMLInputElement>("title");
  type(input, "New");
  // Both events are sent inside one act, so the focus leaves before React has shown the result of
  // the Enter. That is the moment in which a title could be committed twice, by the key and by the
  // loss of focus. React's onBlur listens to focusout, hence that event.
  act(() => {
    input.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true }));
    input.dispatchEvent(new FocusEvent("focusout", { bubbles: true }));
  });
  expect(onCommit.mock.calls).toEqual([["New"]]);
  // Now the owner passes the committed title on, and the next edit has to start from it.
  rerender(<EditableTitle title="New" onCommit={onCommit} testId="title" />);
  click(byTestId("title"));
  expect(byTestId<HTMLInputElement>("title").value).toBe("New");
  // A press elsewhere keeps what was typed.
  type(byTestId<HTMLInputElement>("title"), "Newer");
  act(() => byTestId("title").blur());
  expect(onCommit.mock.lastCall).toEqual(["Newer"]);
  // After Enter or Escape the title takes the focus back. Here it mustn't, as the person has
  // already turned to something else.
  expect(document.activeElement).toBe(document.body);
});

test("whoever renames from a menu begins with the present title", () => {
  // Through the handle a menu can open the field without a click on the title. The title changes
  // between mounting and enterEdit, so a draft filled once at the start would still say Old.
  const handle = createRef<EditableTitleHandle>();
  const { rerender } = render(<EditableTitle ref={handle} title="Old" onCommit={vi.fn()} testId="title" />);
  rerender(<EditableTitle ref={handle} title="New" onCommit={vi.fn()} testId="title" />);
  act(() => handle.current!.enterEdit());
  expect(byTestId<HTMLInputElement>("title").value).toBe("New");
  press(byTestId("title"), "Escape");
  // The space bar opens the title for editing just as a click does, here right after an edit was
  // given up.
  press(byTestId("title"), " ");
  expect(byTestId("title").tagName).toBe("INPUT");
});

test("the Escape that gives up a note or a new title leaves the dialog around it open", () => {
  // The shell closes on Escape, which the end of this test confirms. A field that uses the key for
  // itself therefore has to keep it from the shell.
  const onDismiss = vi.fn();
  render(
    <ModalShell onDismiss={onDismiss}>
      <EditableTitle title="Old" onCommit={vi.fn()} testId="title" />
      <CountedTextarea value="" maxLength={9} onChange={vi.fn()} onSubmit={vi.fn()} onCancel={vi.fn()} testId="note" />
    </ModalShell>,
  );
  press(byTestId("note"), "Escape");
  // The Enter that saves a note begins no new line in it.
  const save = new KeyboardEvent("keydown", { key: "Enter", ctrlKey: true, bubbles: true, cancelable: true });
  // The void drops the boolean that dispatchEvent returns, since act expects a callback that
  // returns nothing or a promise.
  act(() => void byTestId("note").dispatchEvent(save));
  // The event is built by hand so that this can be read from it afterwards. It has to be
  // cancelable, or preventDefault would leave no trace.
  expect(save.defaultPrevented).toBe(true);
  click(byTestId("title"));
  press(byTestId("title"), "Escape");
  expect(onDismiss).not.toHaveBeenCalled();
  // By now the title is no longer a field, so this Escape reaches the dialog. It shows that the
  // silence before came from the field and not from a dialog that doesn't listen.
  press(byTestId("title"), "Escape");
  expect(onDismiss).toHaveBeenCalledOnce();
});

test("a dialog can't be confirmed before it is ready", () => {
  const onCta = vi.fn();
  // Both states share one handler, so the single call at the end also rules out that the early
  // click was kept and carried out once the dialog was ready.
  const footer = (ready: boolean) => <DialogFooter cancelLabel="Cancel" ctaLabel="Add" onCta={onCta} ready={ready} />;
  const { rerender } = render(footer(false));
  click(byTestId("dialog-cta"));
  expect(onCta).not.toHaveBeenCalled();
  rerender(footer(true));
  click(byTestId("dialog-cta"));
  expect(onCta).toHaveBeenCalledOnce();
});

test("a text area counts once it fills up", () => {
  // This uses rerender, which is declared further down. That works because shown is first called
  // after render has returned; a call above that line would throw.
  const shown = (length: number) => {
    rerender(<CountedTextarea value={"x".repeat(length)} maxLength={500} onChange={vi.fn()} countTestId="count" />);
    expect(document.querySelector("textarea")?.maxLength).toBe(500);
    const count = document.querySelector<HTMLElement>('[data-testid="count"]');
    // Gives null while there is no count at all. Data attributes are text, so atLimit is compared
    // with "false" and "true" and not with booleans.
    return count && [count.textContent, count.dataset.atLimit];
  };
  const { rerender } = render(null);
  // The count is absent at 400 of 500 and there from 401 on, and the limit is marked at 500
  // itself.
  expect([shown(400), shown(401), shown(500)]).toEqual([null, ["401/500", "false"], ["500/500", "true"]]);
});

// 20 lies (20 - 10) / (30 - 10) = 50% along the track, and the tick at 50% already counts as
// passed because equality is included. 5 and 99 are outside and are held at the ends, which is why
// the first tick is passed even at 5.
test.each([
  [5, "0%", [true, false, false]],
  [20, "50%", [true, true, false]],
  [99, "100%", [true, true, true]],
])("on a track from 10 to 30, %i stands at %s", (value, place, past) => {
  render(<StepTrack value={value} min={10} max={30} steps={3} />);
  const rail = document.querySelector<HTMLElement>(".step-track-rail")!;
  const ticks = [...rail.querySelectorAll<HTMLElement>(".step-track-tick")];
  expect(rail.style.getPropertyValue("--st-knob")).toBe(place);
  // Only the presence of the attribute counts here, not what it holds.
  expect(ticks.map((tick) => tick.matches("[data-past]"))).toEqual(past);
  expect(ticks.map(({ style }) => style.getPropertyValue("--st-at"))).toEqual(["0%", "50%", "100%"]);
});

test("a press on a track goes on by a step, and a single step still has two ends", () => {
  const onBump = vi.fn();
  // One step is raised to two ticks, at 0% and 100%; a single tick would have to stand at 0 / 0.
  // The press is merely reported, and the value stays at 10 because the owner does nothing with
  // it.
  render(<StepTrack value={10} min={10} max={30} steps={1} onBump={onBump} />);
  click(document.querySelector(".step-track-rail")!);
  expect([onBump.mock.calls.length, document.querySelectorAll(".step-track-tick").length]).toEqual([1, 2]);
});

test("a dropdown marks a filter and closes after a choice", () => {
  const onChange = vi.fn();
  const options = [
    { value: "all", label: "All" },
    { value: "de", label: "Deutsch" },
    { value: "fr", label: "Français" },
  ];
  const list = (value: string) => <IconDropdown testId="language" label="Language" {...{ options, value, onChange }} />;
  const { rerender } = render(list("all"));
  // A missing attribute reads as undefined and one without a value as an empty string, so "" means
  // marked and undefined means unmarked.
  const marked = () => [byTestId("language").dataset.active, byTestId("language").getAttribute("aria-label")];
  expect(marked()).toEqual([undefined, "Language: All"]);
  rerender(list("fr"));
  expect([...marked(), byTestId("language").textContent]).toEqual(["", "Language: Français", "Français▾"]);
  click(byTestId("language"));
  click(byTestId("language-option-de"));
  // The value is still "fr" at this point, as nothing was rendered with the new one. The menu
  // closes because of the choice itself, not because of a changed value.
  expect(onChange.mock.calls).toEqual([["de"]]);
  expect(document.querySelector('[data-testid="language-menu"]')).toBeNull();
});

test("the language of the interface stands on its button, and another is chosen from the list", () => {
  const onChange = vi.fn();
  const options = [
    { id: "en", label: "English" },
    { id: "de", label: "Deutsch" },
    { id: "ja", label: "日本語" },
  ];
  render(<LocaleSwitcher current="de" options={options} onChange={onChange} />);
  const trigger = byTestId("locale-switcher-trigger");
  expect(trigger.textContent).toBe("Deutsch");
  click(trigger);
  // The rows are found by their role and not by a test id, so the list has to consist of real
  // options, with aria-selected telling which one is current.
  const rows = [...document.querySelectorAll<HTMLElement>("[role=option]")];
  expect(rows.map((row) => `${row.textContent} ${row.getAttribute("aria-selected")}`)).toEqual([
    "English false",
    "Deutsch true",
    "日本語 false",
  ]);
  click(rows[2]!);
  expect(onChange.mock.calls).toEqual([["ja"]]);
  // The list has to be gone and the focus on the very button that opened it, so that someone at
  // the keyboard goes on from where they were.
  expect([document.querySelector("[role=option]"), document.activeElement]).toEqual([null, trigger]);
});

test("the arrow keys go round in the list of a dropdown, and its button has the focus again after a choice", () => {
  const options = ["All", "Deutsch", "Français"].map((label) => ({ value: label, label }));
  render(<IconDropdown testId="language" label="Language" options={options} value="All" onChange={vi.fn()} />);
  byTestId("language").focus();
  click(byTestId("language"));
  // The key goes to whatever has the focus at that moment, so the presses build on each other and
  // the order of the list below matters.
  const walk = (key: string) => {
    press(document.activeElement!, key);
    return document.activeElement?.textContent;
  };
  const keys = ["ArrowDown", "ArrowUp", "ArrowUp", "ArrowDown", "ArrowDown", "Home", "End"];
  // The first ArrowDown enters the list at All. ArrowUp then goes round to Français and on to
  // Deutsch, two ArrowDown lead over Français round to All, Home stays there and End goes to
  // Français.
  expect(keys.map(walk)).toEqual(["All", "Français", "Deutsch", "Français", "All", "All", "Français"]);
  click(byTestId("language-option-Français"));
  expect(document.activeElement).toBe(byTestId("language"));
  // When the focus has gone on to a field, it stays there.
  click(byTestId("language"));
  const field = document.body.appendChild(document.createElement("input"));
  // The field has the focus before the pointer event closes the menu. If closing always gave the
  // focus back to the button, it would be taken from the field here.
  field.focus();
  pointer(field, "pointerdown", 0, 0);
  expect(document.querySelector('[data-testid="language-menu"]')).toBeNull();
  expect(document.activeElement).toBe(field);
});

test("the arrow keys choose among segments, of which Tab stops at the chosen one", () => {
  const onChange = vi.fn();
  const options = ["a", "b", "c"].map((id) => ({ id, label: id }));
  const { rerender } = render(<SegmentedControl options={options} value="c" onChange={onChange} testIdPrefix="mode" />);
  // Collects the segments with tabIndex 0, the ones Tab stops at; the others have -1 and are
  // reached with the arrow keys.
  const stops = () => options.filter(({ id }) => byTestId(`mode-${id}`).tabIndex === 0).map(({ id }) => id);
  expect(stops()).toEqual(["c"]);
  byTestId("mode-c").focus();
  // The value remains "c" all the while, so the steps follow the focus and not the value. From c,
  // right goes round to a and then to b, the letter changes nothing, and left goes back to a.
  for (const key of ["ArrowRight", "ArrowRight", "a", "ArrowLeft"]) press(document.activeElement!, key);
  expect(onChange.mock.calls).toEqual([["a"], ["b"], ["a"]]);
  rerender(<SegmentedControl options={options} value={null} onChange={onChange} testIdPrefix="mode" />);
  // Without a choice the first segment takes the tab stop, or the group couldn't be entered with
  // Tab.
  expect(stops()).toEqual(["a"]);
});

test.each([
  [1, ["next"]],
  [2, ["prev", "next"]],
  [3, ["prev"]],
])("page %i of three leads to %j", (page, ways) => {
  const went: string[] = [];
  const steps = { onPrev: () => went.push("prev"), onNext: () => went.push("next") };
  const { rerender } = render(<FolioPager page={page} totalPages={3} prevLabel="" nextLabel="" {...steps} />);
  // Both buttons are clicked on every page, and only those that lead somewhere may answer: the
  // first page has no way back, the last none forward.
  for (const way of ["prev", "next"]) click(byTestId(`folio-${way}`));
  expect(went).toEqual(ways);
  rerender(<FolioPager page={1} totalPages={2} prevLabel="" nextLabel="" {...steps} />);
  expect(byTestId("folio-pager").textContent).toBe("1 / 2");
  // With a single page there is nothing to turn, so not even "1 / 1" is shown.
  rerender(<FolioPager page={1} totalPages={1} prevLabel="" nextLabel="" {...steps} />);
  expect(byTestId("folio-pager").textContent).toBe("");
});

test("the keys that end the composition of a character neither answer, nor save, nor give up", () => {
  const calls: string[] = [];
  // Makes a handler that writes its name into the shared list, so that one comparison shows what
  // was called, how often and in which order.
  const call = (name: string) => () => calls.push(name);
  render(
    <>
      <UnderlineInput value="猫" onChange={vi.fn()} onEnter={call("answer")} />
      <CountedTextarea
        value="猫"
        maxLength={9}
        onChange={vi.fn()}
        onSubmit={call("save")}
        onCancel={call("give up")}
        testId="note"
      />
    </>,
  );
  // The field has the focus at once, as there is nothing to do here but to answer.
  expect(document.activeElement).toBe(document.querySelector("input"));
  // The same five keys are pressed twice, first as part of a composition and then as plain keys.
  // If one of them were taken during the composition, its name would stand in the list once too
  // often.
  for (const isComposing of [true, false]) {
    press(document.querySelector("input")!, "Enter", { isComposing });
    press(byTestId("note"), "Enter", { isComposing });
    press(byTestId("note"), "Enter", { isComposing, ctrlKey: true });
    press(byTestId("note"), "Enter", { isComposing, metaKey: true });
    press(byTestId("note"), "Escape", { isComposing });
  }
  // All four come from the second round. Enter answers in the first field but saves nothing in the
  // note; there it takes Ctrl or Meta, hence "save" twice, and Escape gives up.
  expect(calls).toEqual(["answer", "save", "save", "give up"]);
});
