// @vitest-environment happy-dom
import { act } from "react";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { NoteWithBook } from "#core/data/backend/records/notes.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { byTestId, click, settle, setWindowWidth } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { NotesTab } from "./NotesTab.tsx";

type NotesPage = { notes: NoteWithBook[]; total: number; totalAll: number; languageCounts?: object[] };

const noteOf = (note: string, more: Partial<NoteWithBook> = {}) =>
  ({
    ...{
      id: note,
      bookId: "b",
      bookTitle: "Nebel",
      bookLanguage: "de",
      page: 4,
      startOffset: 70,
      highlightedText: note,
    },
    ...{ note, title: "", color: "yellow", createdAt: "2025-03-01T00:00:00.000Z", ...more },
  }) as NoteWithBook;

/** The answers that are waited for, by the query that asked for them. */
let answers: Record<string, PromiseWithResolvers<NotesPage>>;
const answer = async (query: string, ...notes: NoteWithBook[]) => {
  const key = Object.keys(answers).find((asked) => asked.includes(query));
  answers[key ?? ""]?.resolve({ notes, total: 30, totalAll: 90 });
  await settle();
};

const listAll = (params: URLSearchParams) => {
  answers[`${params}`] = Promise.withResolvers();
  return answers[`${params}`]!.promise;
};
const german = { bookId: "b", bookTitle: "Nebel", count: 3, language: "de", latest: "2025-03-01" };

beforeEach(() => {
  answers = {};
  setRepositories({ notes: { listAll, summary: async () => ({ books: [german] }) } as never });
});

test("of two searches the later one is shown, each hit leads to its passage, and the next page is asked for", async () => {
  const shown = await showScreen(<NotesTab />, "/?q=wald");
  for (const text of ["moor", "see"]) act(() => shown.navigate(`/?q=${text}`));
  await answer(
    "q=see",
    noteOf("Am See"),
    noteOf("Anfang", { startOffset: 0 }),
    noteOf(" ", { startOffset: null, title: "Titel" }),
  );
  await answer("q=wald", noteOf("Im Wald"));
  answers[Object.keys(answers).find((query) => query.includes("q=moor"))!]!.reject(new Error("offline"));
  await settle();
  const cards = [...document.querySelectorAll("[data-testid=note-card]")];
  expect(cards.map((card) => card.getAttribute("href"))).toEqual([
    ...["/read/b?page=4&at=70", "/read/b?page=4&at=0", "/read/b?page=4"],
  ]);
  expect(cards[0]?.textContent).toContain("Am See");
  expect(cards[2]?.textContent).toContain("Titel");

  expect(byTestId("pagination").textContent).toBe("Prev123Next");
  click(byTestId("pagination-page-2"));
  expect(byTestId("note-card").textContent).toContain("Am See");
  await answer("page=2", noteOf("Zweite"));
  expect(byTestId("note-card").textContent).toContain("Zweite");
});

test("a page of a longer list isn't left for want of hits in the list before", async () => {
  const shown = await showScreen(<NotesTab />, "/?q=wald");
  Object.values(answers)[0]?.resolve({ notes: [noteOf("Im Wald")], total: 1, totalAll: 30 });
  await settle();
  act(() => shown.navigate("/?q=see&page=3"));
  await settle();
  await answer("q=see", noteOf("Am See"));
  expect([shown.address, byTestId("note-card").textContent]).toEqual([
    "/?q=see&page=3",
    expect.stringContaining("Am See"),
  ]);
});

test("each filter of the notes is asked for, and only somebody without any is told so", async () => {
  const shown = await showScreen(<NotesTab />);
  Object.values(answers)[0]?.resolve({
    notes: [],
    total: 30,
    totalAll: 30,
    languageCounts: [{ language: "de", count: 9 }],
  });
  await settle();
  // The wall holds all notebooks: there is nothing to turn.
  expect(byTestId("note-wall").parentElement?.querySelector("[data-testid=pagination]")).toBeNull();
  const choose = async (filter: string, option: string) => {
    click(byTestId(`notes-filter-${filter}`));
    click(byTestId(`notes-filter-${filter}-option-${option}`));
    await settle();
    return Object.fromEntries(new URLSearchParams(Object.keys(answers).at(-1)));
  };
  expect(await choose("time", "week")).toMatchObject({ time: "week" });
  Object.values(answers)
    .at(-1)
    ?.resolve({ notes: [], total: 0, totalAll: 30, languageCounts: [{ language: "de", count: 9 }] });
  await settle();
  expect(document.querySelector("[data-testid=empty-state]")).toBeNull();
  // With a filter, the notes are listed and not put into notebooks.
  expect(byTestId("notes-shelf-body").textContent).toBe("No notes yet.");
  expect(await choose("lang", "de")).toMatchObject({ time: "week", lang: "de" });
  answers = {};
  act(() => shown.navigate("/"));
  click(byTestId("notes-axis-year"));
  expect(shown.address).toBe("/?axis=year");
  await settle();
  for (const { resolve } of Object.values(answers)) resolve({ notes: [], total: 0, totalAll: 0 });
  await settle();
  expect(byTestId("empty-state")).toBeTruthy();
});

test("notebooks that couldn't be loaded are asked for again, and one of a language holds all its notes", async () => {
  const summary = vi
    .fn()
    .mockRejectedValueOnce(new Error("offline"))
    .mockResolvedValue({ books: [german] });
  setRepositories({ notes: { listAll, summary } as never });
  await showScreen(<NotesTab />);
  click(byTestId("error-banner").querySelector("button")!);
  await answer("pageSize=500", noteOf("alt", { createdAt: "2024-12-31T00:00:00.000Z", note: " ", title: "Titel" }));
  click(byTestId("note-volume"));
  expect(document.querySelector(".note-book-entry")?.textContent).toContain("altTitel");
});

test("notes that couldn't be loaded are loaded when their writer asks again", async () => {
  await showScreen(<NotesTab />, "/?q=wald");
  Object.values(answers)[0]?.reject(new Error("offline"));
  await settle();
  answers = {};
  click(byTestId("error-banner").querySelector("button")!);
  expect(document.querySelector("[data-testid=error-banner]")).toBeNull();
  await answer("q=wald", noteOf("Im Wald"));
  expect(byTestId("note-card").textContent).toContain("Im Wald");
});

test("the notebook of a year holds the notes of that year, each leaf the next two", async () => {
  await showScreen(<NotesTab />, "/?axis=year");
  const notes = ["eins", "zwei", "drei"].map((text) => noteOf(text));
  await answer("pageSize=500", ...notes, noteOf("alt", { createdAt: "2024-12-31T00:00:00.000Z" }));
  const [older, newer] = document.querySelectorAll<HTMLElement>("[data-testid=note-volume]");
  expect(older?.textContent).toContain("2024");
  click(newer!);
  const texts = (part: string) => [...document.querySelectorAll(part)].map(({ textContent }) => textContent);
  expect(texts(".note-book-idx-title")).toEqual(["eins", "zwei", "drei"]);
  expect(texts(".note-book-quote")).toEqual(["eins", "zwei"]);
  const rows = document.querySelectorAll<HTMLElement>("[data-testid=note-book-row]");
  click(rows[1]!);
  expect(texts(".note-book-quote")).toEqual(["eins", "zwei"]);
  const current = () => texts("[data-current] .note-book-idx-title");
  expect(current()).toEqual(["eins", "zwei"]);
  click(rows[2]!);
  expect([texts(".note-book-quote"), texts(".note-book-entry-num"), current()]).toEqual([["drei"], ["03"], ["drei"]]);
  expect(texts(".note-book-meta")).toEqual(["Notes 3–3 of 3"]);
  const step = (way: string) => document.querySelector<HTMLButtonElement>(`.note-book-pager [data-dir=${way}]`)!;
  expect(step("right").disabled).toBe(true);
  click(step("left"));
  expect([texts(".note-book-quote"), step("left").disabled]).toEqual([["eins", "zwei"], true]);
  click(step("right"));
  expect(texts(".note-book-quote")).toEqual(["drei"]);
  click(byTestId("note-book-back"));
  expect(byTestId("note-wall")).toBeTruthy();
  // The notebook of a year isn't among those of languages.
  click(byTestId("note-volume"));
  click(byTestId("notes-axis-lang"));
  await answer("pageSize=500", ...notes);
  expect(byTestId("note-wall")).toBeTruthy();
});

test("a notebook holds all notes of its year, however many were written since", async () => {
  vi.stubEnv("TZ", "America/New_York");
  onTestFinished(() => void vi.unstubAllEnvs());
  const newer = Array.from({ length: 600 }, (_, number) => noteOf(`new ${number}`));
  const notes = [...newer, noteOf("New Year's Eve", { createdAt: "2025-01-01T03:00:00.000Z" })];
  const listPage = async (params: URLSearchParams) => {
    const [page, size] = ["page", "pageSize"].map((name) => Number(params.get(name))) as [number, number];
    return { notes: notes.slice((page - 1) * size, page * size), total: notes.length, totalAll: notes.length };
  };
  setRepositories({ notes: { listAll: listPage, summary: async () => ({ books: [german] }) } as never });
  await showScreen(<NotesTab />, "/?axis=year");
  expect(byTestId("note-volume").textContent).toContain("2024");
  click(byTestId("note-volume"));
  await settle();
  expect(byTestId("note-book").textContent).toContain("New Year's Eve");
});

test("in a narrow window a notebook is leafed through by swipes, from its index to its last leaf and back", async () => {
  onTestFinished(setWindowWidth(640));
  await showScreen(<NotesTab />, "/?axis=year");
  const old = noteOf("alt", { createdAt: "2024-12-30T00:00:00.000Z" });
  await answer("pageSize=500", ...["eins", "zwei", "drei"].map((text) => noteOf(text)), old);
  const volumes = () => document.querySelectorAll<HTMLElement>("[data-testid=note-volume]");
  click(volumes()[1]!);
  const swipe = (by: number) => {
    const book = byTestId("note-book");
    for (const [type, clientX] of [
      ["touchstart", 300],
      ["touchend", 300 + by],
    ] as const) {
      const touches = [{ clientX, clientY: 0 }];
      const event = Object.assign(new Event(type, { bubbles: true }), { touches, changedTouches: touches });
      act(() => void book.dispatchEvent(event));
    }
    const quotes = [...document.querySelectorAll(".note-book-quote")].map(({ textContent }) => textContent);
    return quotes.join() || "index";
  };
  const way = [-99, -99, -99, 99, 99, 99].map(swipe);
  expect(way).toEqual(["eins,zwei", "drei", "drei", "eins,zwei", "index", "index"]);
  swipe(-99);
  click(byTestId("note-book-index-btn"));
  expect(document.querySelector(".note-book-quote")).toBeNull();
  // The way back also works from a notebook's only leaf.
  click(byTestId("note-book-back"));
  click(volumes()[0]!);
  expect(swipe(-99)).toBe("alt");
  click(byTestId("note-book-index-btn"));
  expect(document.querySelector(".note-book-quote")).toBeNull();
});
