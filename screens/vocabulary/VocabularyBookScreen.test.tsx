// @vitest-environment happy-dom
import { act } from "react";
import { Route, Routes } from "react-router";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { setApiOrigin } from "#core/base/registry/apiOrigin.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import type { ShelfCard } from "#core/data/backend/records/books.ts";
import { keepCards } from "#core/data/books/accountShelf.ts";
import { getVocabularyRepository, setRepositories } from "#core/data/repositories.ts";
import { installMemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import { HybridVocabularyRepository } from "#core/data/vocabulary/HybridVocabularyRepository.ts";
import { setStorageProviders } from "#core/text/search/storageProviders.ts";
import { byTestId, click, press, settle, type } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { VocabularyBookScreen } from "./VocabularyBookScreen.tsx";

const tableOf = (...forms: string[]) => ({ tenses: ["Präsens"], conjugation: [forms] });
const wordOf = (word: string, posCategory: string, more: object = {}) => ({
  ...{ id: word, bookId: "b", word, baseForm: word, language: "de", meaning: `m ${word}`, posCategory },
  ...{ nextReviewAt: null, ...more },
});

let words: ReturnType<typeof wordOf>[];
let holds: Promise<void> | undefined;
const deleteById = vi.fn(async (id: string) => {
  words = words.filter((word) => word.id !== id);
});

beforeEach(() => {
  holds = undefined;
  deleteById.mockClear();
  const vocabulary = {
    async listByBook(_bookId: string, page = 1, pageSize = 20) {
      const entries = words.slice((page - 1) * pageSize, page * pageSize);
      const answer = { entries, total: words.length };
      if (page === 1) await holds;
      return answer;
    },
    summary: async () => ({
      books: ["a", "b"].map((id) => ({ bookId: id, bookTitle: `Titel ${id}`, language: "de" })),
    }),
    deleteById,
  };
  setRepositories({ vocabulary: vocabulary as never });
});

const open = (address: string) =>
  showScreen(
    <Routes>
      <Route path="/vocabulary/:bookId" element={<VocabularyBookScreen />} />
      <Route path="*" element={<p />} />
    </Routes>,
    address,
  );
const shown = () => [...document.querySelectorAll<HTMLElement>("[data-word]")].map(({ dataset }) => dataset.word);
const deleteButtonOf = (word: string) =>
  byTestId(`vocab-card-${word}`).querySelector<HTMLElement>("[data-testid=vocab-delete-btn]")!;

test("a word goes at the second press on it, and the last one of a page takes the page with it", async () => {
  // Models may name a part of speech that the program doesn't know.
  words = Array.from({ length: 22 }, (_, at) => wordOf(`w${at}`, at === 21 ? "Redensart" : "other"));
  const screen = await open("/vocabulary/b?page=2");
  expect(shown()).toEqual(["w20", "w21"]);
  expect(byTestId<HTMLButtonElement>("folio-next").disabled).toBe(true);
  expect(document.body.textContent).toContain("Titel b");
  click(deleteButtonOf("w20"));
  expect([...document.querySelectorAll("[data-confirming]")]).toEqual([deleteButtonOf("w20")]);
  click(deleteButtonOf("w21"));
  expect(deleteById).not.toHaveBeenCalled();
  click(deleteButtonOf("w21"));
  await settle();
  expect(shown()).toEqual(["w20"]);
  click(deleteButtonOf("w20"));
  click(deleteButtonOf("w20"));
  await settle();
  expect(screen.address).not.toContain("page=2");
  expect(shown()).toHaveLength(20);
  click(byTestId("vocab-book-back"));
  expect(screen.address).toBe("/?tab=vocab");
});

test("without a connection a book has its title and as many words as before, though not all can be listed", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  vi.spyOn(console, "error").mockReturnValue();
  const memory = installMemoryDatabase();
  setApiOrigin("https://backend.test");
  words = Array.from({ length: 45 }, (_, at) =>
    wordOf(`w${at}`, "other", { userId: "u", page: 1, createdAt: `${at + 100}` }),
  );
  const book = { bookId: "b", bookTitle: "Faust", language: "de" };
  installMemoryPlatform();
  keepCards([{ id: "b", title: "Faust", language: "de" } as ShelfCard]);
  let isOffline = false;
  vi.stubGlobal("fetch", async (url: string) => {
    if (isOffline) throw new TypeError("Failed to fetch");
    const page = Number(new URL(url).searchParams.get("page") ?? 1);
    return Response.json({ entries: words.slice((page - 1) * 20, page * 20), total: words.length, books: [book] });
  });
  setRepositories({ vocabulary: HybridVocabularyRepository });
  const screen = await open("/vocabulary/b");
  const state = async () => {
    await settle();
    const title = [".vocab-book-title", ".vocab-book-meta"].map((part) => document.querySelector(part)?.textContent);
    return [...title, shown().length, screen.address];
  };
  await expect.poll(state).toEqual(["Faust", "German · 45 words", 20, "/vocabulary/b"]);
  isOffline = true;
  click(byTestId("folio-next"));
  await expect.poll(state).toEqual(["Faust", "German · 45 words", 20, "/vocabulary/b"]);
  memory.close();
});

test("the words of another book aren't taken for this one's", async () => {
  words = [wordOf("Wald", "noun")];
  const screen = await open("/vocabulary/b");
  expect(shown()).toEqual(["Wald"]);
  const loading = Promise.withResolvers<void>();
  holds = loading.promise;
  words = [wordOf("See", "noun")];
  act(() => screen.navigate("/vocabulary/a"));
  await settle();
  expect(shown()).toEqual([]);
  loading.resolve();
  await settle();
  expect(shown()).toEqual(["See"]);
});

test("the words of a page that was left don't push away those of the next", async () => {
  words = Array.from({ length: 22 }, (_, at) => wordOf(`w${at}`, "other"));
  const late = Promise.withResolvers<void>();
  holds = late.promise;
  const screen = await open("/vocabulary/b");
  screen.navigate("/vocabulary/b?page=2");
  await settle();
  late.resolve();
  await settle();
  expect(shown()).toEqual(["w20", "w21"]);
  // The words stay until the next page can take their place.
  holds = new Promise(() => {});
  click(byTestId("folio-prev"));
  await settle();
  expect([screen.address, shown()]).toEqual(["/vocabulary/b", ["w20", "w21"]]);
});

test("each known form of each verb is asked for until it is typed, and a part of speech that is asked again begins anew", async () => {
  words = ["geh", "steh"].map((stem) =>
    // The form of the third person isn't known, so it isn't asked for.
    wordOf(`${stem}en`, "verb", { verbTable: { ...tableOf(`${stem}e`, `${stem}st`, ""), perfekt: `x ${stem}` } }),
  );
  const twoTenses = { tenses: ["Präsens", "Präteritum"], conjugation: [["bin"], ["war"]] };
  words.push(wordOf("sein", "verb", { verbTable: twoTenses }));
  await open("/vocabulary/b");
  click(byTestId("spell-btn-verb"));
  // Whoever types the word doesn't want to see its forms.
  click(byTestId("spell-input-gehen"));
  expect(document.querySelector("[data-testid=verb-drill-table]")).toBeNull();
  const chosen = () => document.querySelector("[data-testid^=verb-mode-][aria-pressed=true]")?.textContent;
  expect(chosen()).toBe("Infinitive");
  click(byTestId("verb-mode-conjugation"));
  expect(chosen()).toBe("Conjugation");
  const fields = (verb: string) => {
    click(byTestId(`verb-expand-${verb}`));
    return [...document.querySelectorAll<HTMLInputElement>(".verb-input")];
  };
  const [first, second, perfect] = fields("gehen");
  const labels = [first, second, perfect].map((field) => field?.getAttribute("aria-label"));
  expect(labels).toEqual(["ich, Präsens", "du, Präsens", "Perfekt:"]);
  for (const [field, text] of [
    [first, "gehe"],
    [second, "geht"],
    [perfect, "x geh"],
  ] as const) {
    type(field!, text);
    press(field!, "Enter");
  }
  expect(document.querySelectorAll(".verb-input")).toHaveLength(1);
  expect(document.querySelectorAll(".vocab-word-missed")).toHaveLength(1);
  expect(fields("stehen")).toHaveLength(3);
  click(byTestId("spell-btn-verb"));
  click(byTestId("spell-btn-verb"));
  expect(fields("gehen")).toHaveLength(3);
  const [present, past] = fields("sein");
  type(present!, "bin");
  expect([present?.value, past?.value]).toEqual(["bin", ""]);
});

test("a noun that is asked for shows its article and meaning, not itself, until it is typed; a verb's table opens and closes", async () => {
  const meaning = "m Wald · 森林";
  const noun = { baseForm: "der Wald", nounInfo: { gender: "der", plural: "Wälder" }, meaning };
  words = [wordOf("Wald", "noun", noun), wordOf("Baum", "noun")];
  words.push(wordOf("gehen", "verb", { verbTable: tableOf("gehe", "gehst") }));
  await open("/vocabulary/b");
  const card = () => byTestId("vocab-card-Wald").textContent;
  expect(card()).toMatch(/der.*Wald.*Wälder.*m Wald森林/);
  expect(document.querySelector("[data-gender=masculine]")?.textContent).toBe("der");
  click(byTestId("spell-btn-noun"));
  expect(byTestId("spell-btn-noun").getAttribute("aria-pressed")).toBe("true");
  expect(card()).toMatch(/der.*m Wald/);
  expect(card()?.replace("m Wald", "")).not.toMatch(/Wald|Wälder/);
  const field = byTestId<HTMLInputElement>("spell-input-Wald");
  expect(document.activeElement).toBe(field);
  type(field, "Wald");
  // This Enter ends a word of an input method, and not the answer.
  press(field, "Enter", { isComposing: true });
  expect(field.isConnected).toBe(true);
  press(field, "Enter");
  expect(card()).toMatch(/der.*Wald.*Wälder/);
  expect(document.activeElement).toBe(byTestId("spell-input-Baum"));
  press(byTestId("spell-input-Baum"), "Enter");
  expect(document.querySelector(".vocab-word-missed")).toBeNull();

  const hasTable = () => document.querySelector("[data-testid=verb-drill-table]") !== null;
  click(byTestId("verb-expand-gehen"));
  expect(hasTable()).toBe(true);
  press(byTestId("verb-expand-gehen"), "Enter");
  expect(hasTable()).toBe(false);
  // Whoever wants to be rid of a verb doesn't want to see its forms.
  click(deleteButtonOf("gehen"));
  expect(hasTable()).toBe(false);
});

test("a verb that was marked without its forms gets them as soon as they are known, if anybody knows them", async () => {
  const known = Promise.withResolvers<object | null>();
  const looked = vi.fn((word: string) => (word === "gehen" ? known.promise : Promise.reject(new Error("disk"))));
  setStorageProviders({ dictCache: { get: looked } as never });
  vi.spyOn(console, "error").mockReturnValue();
  words = [wordOf("ging", "verb", { baseForm: "gehen" }), wordOf("stehen", "verb")];
  await open("/vocabulary/b");
  click(byTestId("verb-expand-ging"));
  const shownFor = () =>
    ["vocab-verb-table-skeleton", "verb-drill-table"].map(
      (id) => document.querySelector(`[data-testid=${id}]`) !== null,
    );
  expect(shownFor()).toEqual([true, false]);
  known.resolve({ meaning: "to go", verbTable: { ...tableOf("gehe", "gehst"), perfekt: "ist gegangen" } });
  await settle();
  expect(shownFor()).toEqual([false, true]);
  expect(byTestId("verb-drill-table").textContent).toMatch(/gehst.*ist gegangen/);
  // Nobody is kept waiting for what can't be had.
  click(byTestId("verb-expand-stehen"));
  await settle();
  expect(shownFor()).toEqual([false, false]);
});

test("the words are there also when nobody can say what their book is called", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  words = [wordOf("Wald", "noun")];
  const { listByBook } = getVocabularyRepository();
  setRepositories({ vocabulary: { listByBook, summary: () => Promise.reject(new Error("offline")) } as never });
  await open("/vocabulary/b");
  expect(shown()).toEqual(["Wald"]);
});

test("each word says when it is due, and how well it is known", async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(2026, 4, 5, 22) });
  onTestFinished(() => void vi.useRealTimers());
  // What is due before midnight is due today.
  const dates = [new Date(2026, 4, 2), new Date(2026, 4, 5, 23), new Date(2026, 4, 6, 1), new Date(2026, 4, 8, 12)];
  words = [...dates, new Date(2026, 4, 14)].map((date, at) =>
    wordOf(`w${at}`, "other", { baseForm: null, nextReviewAt: date.toISOString() }),
  );
  words.push(wordOf("new", "other"));
  await open("/vocabulary/b");
  const said = words.map(({ id }) => {
    const card = byTestId(`vocab-card-${id}`).querySelector<HTMLElement>(".vocab-word-card")!;
    const pips = card.querySelectorAll(".vocab-strength [data-on]").length;
    return [card.querySelector(".vocab-word-due")?.textContent, card.dataset.strength, pips];
  });
  expect(said).toEqual([
    ["Due today", "1", 1],
    ["Due today", "2", 2],
    ["Tomorrow", "2", 2],
    ["In 3 days", "2", 2],
    ["In 9 days", "4", 4],
    ["Due today", "1", 1],
  ]);
});

test("a book's words are printed with the tables of its verbs, and reviewed on their own", async () => {
  const print = vi.fn(() =>
    ["verb-drill-table", "vocab-verb-table-skeleton"].map(
      (part) => document.querySelectorAll(`[data-testid=${part}]`).length,
    ),
  );
  vi.stubGlobal("print", print);
  words = ["geh", "steh"].map((stem) => wordOf(`${stem}en`, "verb", { verbTable: tableOf(`${stem}e`) }));
  words.push(wordOf("sein", "verb"));
  await open("/vocabulary/b%2F1");
  click(byTestId("vocab-print-btn"));
  await expect.poll(() => print.mock.results.map(({ value }) => value)).toEqual([[2, 0]]);
  expect(byTestId("review-book-btn").getAttribute("href")).toBe("/review?bookId=b%2F1");
  const isEmpty = () => document.querySelector(".vocab-book-empty") !== null;
  expect(isEmpty()).toBe(false);
  words = [];
  document.body.replaceChildren();
  await open("/vocabulary/c");
  expect([isEmpty(), document.querySelector("[data-testid=vocab-print-btn], [data-testid=review-book-btn]")]).toEqual([
    true,
    null,
  ]);
  vi.unstubAllGlobals();
});
