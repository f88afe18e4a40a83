// @vitest-environment happy-dom
import { act } from "react";
import { expect, test, vi } from "vitest";
import { BookHeroFields } from "../book-settings/BookHero.tsx";
import { NoteVolume } from "../notes/NoteVolume.tsx";
import { byTestId, click, render, type } from "../testing/render.ts";
import { BookCardActs, BookCardInfo, type BookCardInfoProps } from "./BookCardInfo.tsx";
import { makeCoverArt } from "./coverArt.ts";
import { GeneratedCoverArt } from "./GeneratedCoverArt.tsx";
import { ShelfToolbar } from "./ShelfToolbar.tsx";

/**
 * Gives null for what isn't there, where byTestId throws, so a test can claim that something is
 * gone.
 */
const queryTestId = (testId: string) => document.querySelector<HTMLElement>(`[data-testid="${testId}"]`);

/**
 * Props that the card tests share. They spread it first and put their own after it, so that theirs
 * win.
 */
const CARD: BookCardInfoProps = {
  title: "Emma",
  onRename: vi.fn(),
  progress: 0,
  state: "ready",
  processingLabel: "Processing...",
  errorLabel: "Processing failed",
  languageLabel: "English",
};

// textContent joins the parts without a gap: "Speak", "English" and "0%" read as "SpeakEnglish0%".
// While processing or after an error the label stands alone, although speak, the language and the
// progress are passed in those cases too.
test.each([
  ["ready", "SpeakEnglish0%"],
  ["processing", "Processing..."],
  ["error", "Processing failed"],
] as const)("a %s book says %s", (state, text) => {
  render(<BookCardInfo {...CARD} state={state} speak="Speak" />);
  expect(byTestId("book-status").textContent).toBe(text);
});

test("a button on a card doesn't open the book", () => {
  const openBook = vi.fn();
  const review = vi.fn();
  const acts = { vocab: { label: "Review words", count: 3, onClick: review } };
  render(
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for a card that is a link
    // biome-ignore lint/a11y/useKeyWithClickEvents: stands for a card that is a link
    <div onClick={openBook}>
      <BookCardInfo {...CARD} acts={acts} />
    </div>,
  );
  // Built by hand, because defaultPrevented has to be read from the event afterwards. Without
  // cancelable it would stay false whatever the button did, and without bubbles the click couldn't
  // reach the outer div in the first place.
  const press = new MouseEvent("click", { bubbles: true, cancelable: true });
  act(() => void byTestId("book-card-vocab").dispatchEvent(press));
  expect(review).toHaveBeenCalledOnce();
  // Neither the program nor the browser follows the link.
  expect([openBook.mock.calls, press.defaultPrevented]).toEqual([[], true]);
  // This adds a second root beside the first card, which stays until the test ends. byTestId would
  // find the older button, hence the last match. With a count of 0 the label stands without a
  // number.
  render(<BookCardActs vocab={{ ...acts.vocab, count: 0 }} />);
  expect([...document.querySelectorAll("[data-testid=book-card-vocab]")].at(-1)?.textContent).toBe("Review words");
});

test("the narrow toolbar keeps its search open until it is left empty", () => {
  // Runs in act, so that what React changes on blur is on the page before the next line looks.
  const leave = () => act(() => byTestId("bookshelf-search").blur());
  const toolbar = (value: string) => (
    <ShelfToolbar compact search={{ value, onChange, placeholder: "Search books..." }} />
  );
  // The field shows what its props say, so each change has to come back as a new value. rerender
  // is only assigned below, which is fine because onChange isn't called before something is typed.
  const onChange = vi.fn((value: string) => rerender(toolbar(value)));
  const { rerender } = render(toolbar(""));

  click(byTestId("bookshelf-search-toggle"));
  expect(document.activeElement).toBe(byTestId("bookshelf-search"));
  type(byTestId<HTMLInputElement>("bookshelf-search"), "Emma");
  // Left with "Emma" in it, the field stays, and so the toggle doesn't come back.
  leave();
  expect(queryTestId("bookshelf-search-toggle")).toBeNull();

  // The field lost the focus above, and blur does nothing to an element without it. It needs the
  // focus again for the second leave to count.
  byTestId("bookshelf-search").focus();
  type(byTestId<HTMLInputElement>("bookshelf-search"), "");
  leave();
  expect(queryTestId("bookshelf-search")).toBeNull();
  expect(queryTestId("bookshelf-search-toggle")).not.toBeNull();
});

test("filters of a tab's own stand in the narrow toolbar and in the wide one", () => {
  const index = { options: [{ value: "de", label: "German" }], value: "de", onChange: vi.fn() };
  const toolbar = (compact: boolean) => (
    <ShelfToolbar compact={compact} index={index}>
      Wall
    </ShelfToolbar>
  );
  const { rerender } = render(toolbar(true));
  // The narrow toolbar holds the chosen option's label, "German", ahead of the children. In the
  // wide one only the children are left.
  expect(byTestId("shelf-toolbar").textContent).toBe("GermanWall");
  rerender(toolbar(false));
  expect(byTestId("shelf-toolbar").textContent).toBe("Wall");
});

test("a closed search that still narrows the shelf shows it, and a shelf that is being refreshed isn't asked again", () => {
  const onRefresh = vi.fn();
  const toolbar = (value: string, spinning: boolean) => (
    <ShelfToolbar
      compact
      search={{ value, onChange: vi.fn(), placeholder: "" }}
      refresh={{ onRefresh, title: "", spinning }}
    />
  );
  const { rerender } = render(toolbar("Emma", true));
  click(byTestId("bookshelf-refresh"));
  // A flag that is set reads as an empty string in dataset, one that is missing as undefined. The
  // search text "Emma" sets it although the field is closed, and the click while spinning calls
  // nothing.
  expect([byTestId("bookshelf-search-toggle").dataset.on, onRefresh.mock.calls.length]).toEqual(["", 0]);
  rerender(toolbar("", false));
  click(byTestId("bookshelf-refresh"));
  // Both renders share onRefresh, so the 1 comes from the second click alone.
  expect([byTestId("bookshelf-search-toggle").dataset.on, onRefresh.mock.calls.length]).toEqual([undefined, 1]);
});

test("two books of the same title both stand on their notebook", () => {
  // Equal titles must not become equal React keys: render.ts collects React's complaint about that
  // and fails the test at its end.
  render(<NoteVolume name="Deutsch" num="01" subtitle="Notes" books={[{ title: "Faust" }, { title: "Faust" }]} />);
  expect(byTestId("note-volume").textContent).toContain("FaustFaust");
});

test("a book's settings show the language that it has, whatever was tried to choose", () => {
  const none = () => {};
  const texts = { titleLabel: "", title: null, authorLabel: "Author", author: "", languageLabel: "Language" };
  const languages = ["de", "fr"].map((code) => ({ code, label: code }));
  const fields = (language: string) => (
    <BookHeroFields
      {...{ ...texts, language, languages }}
      onAuthorChange={none}
      onAuthorBlur={none}
      onLanguageChange={none}
    />
  );
  const { rerender } = render(fields("de"));
  // No handler takes up a choice here; only the new prop moves the select from "de" to "fr".
  rerender(fields("fr"));
  expect(document.querySelector("select")!.value).toBe("fr");
});

test("whoever shows a cover hears that its photo couldn't be loaded", () => {
  const onError = vi.fn();
  render(<GeneratedCoverArt seed={makeCoverArt("Emma")} title="Emma" src="/emma.jpg" onError={onError} />);
  expect(byTestId<HTMLImageElement>("cover-photo").alt).toBe("Emma");
  // As long as the photo isn't loaded, the title has to fit.
  expect(byTestId("generated-cover-art").style.getPropertyValue("--gca-ct-word")).toBe("2.78");
  // The failure is sent by hand straight to the image, so the test doesn't depend on anything
  // being loaded.
  act(() => void byTestId("cover-photo").dispatchEvent(new Event("error")));
  expect(onError).toHaveBeenCalledOnce();
});
