// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { loadMessages } from "#core/base/locale/messages.ts";
import { setApiOrigin } from "#core/base/registry/apiOrigin.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import type { Note } from "#core/data/backend/records/notes.ts";
import { byTestId, render } from "#design/testing/render.ts";
import { ShareCard } from "./ShareCard.tsx";

const note = {
  page: 4,
  highlightedText: "im Wald",
  title: " Woods ",
  note: "Where I was as a child.",
  createdAt: "2026-01-02T12:00:00",
} as Note;
const book = { title: "Im Wald", author: "Ida", language: "de", coverUrl: "/covers/1.jpg" } as Book;

const lines = () =>
  Array.from(byTestId("share-card").querySelectorAll("p, blockquote, footer"), ({ textContent }) => textContent);

test("a card tells the book, what was noted in it and the thought, and shows the cover where there is one", async () => {
  await loadMessages("en");
  setApiOrigin("https://api.test");
  const card = render(<ShareCard note={note} book={book} variant="cover" />);
  const cover = () => document.querySelector<HTMLImageElement>(".share-card-cover")?.src;
  const said = ["№\u2009IV · 2026.01.02", "Im Wald", "Ida", "“IM Wald”"];
  const thought = ["A Reflection", "Woods", "Where I was as a child."];
  const foot = "Folio 4 · 2026.01.02Corvane";
  expect(cover()).toBe("https://api.test/covers/1.jpg");
  expect(document.querySelector("blockquote[lang=de]")?.textContent).toBe("“IM Wald”");
  expect(lines()).toEqual([said[0], "From the book", ...said.slice(1), ...thought, foot]);
  card.rerender(<ShareCard note={note} book={book} variant="text" />);
  expect(cover()).toBeUndefined();
  expect(lines()).toEqual([...said, ...thought, foot]);
  card.rerender(
    <ShareCard note={{ ...note, title: "", note: "" }} book={{ ...book, coverUrl: null }} variant="cover" />,
  );
  expect(cover()).toBeUndefined();
  expect(lines()).toEqual([...said, thought[0], foot]);
});

test("of a long note the card shows as much as it has room for", () => {
  const long = "a".repeat(9999);
  const everything = { ...note, highlightedText: long, title: long, note: long };
  render(<ShareCard note={everything} book={{ ...book, title: long }} variant="text" />);
  const cut = lines().filter((line) => line.includes("…"));
  expect(cut.map(({ length }) => length)).toEqual([61, 243, 61, 2001]);
});
