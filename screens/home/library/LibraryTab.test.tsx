// @vitest-environment happy-dom
import { act } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import { HttpError } from "#core/base/http/HttpError.ts";
import { tWithMessages } from "#core/base/locale/messages.ts";
import type { CatalogBook } from "#core/data/backend/records/catalog.ts";
import { installCannedBackend } from "#core/data/backend/testing/cannedBackend.ts";
import { HybridBooksRepository } from "#core/data/books/HybridBooksRepository.ts";
import { setMirrorOwner } from "#core/data/mirror/owner.ts";
import { adoptMirror } from "#core/data/person/adoptMirror.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { installMemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { ImportWorker } from "#core/text/upload/testing/ImportWorker.ts";
import { byTestId, click, settle, type } from "#design/testing/render.ts";
import type { MainKey } from "#locales/catalogs.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { LibraryTab } from "./LibraryTab.tsx";

const bookOf = (title: string): CatalogBook => ({
  ...{ id: title, title, authors: [], languages: ["de"] },
  ...{ formats: { txt: "t" }, source: "gutenberg", sourceId: title },
});

let answers: Record<string, PromiseWithResolvers<{ hits: CatalogBook[]; totalHits: number }>>;
const pageOf = (...titles: string[]) => ({ hits: titles.map(bookOf), totalHits: titles.length });

async function ask(text: string): Promise<void> {
  type(byTestId<HTMLInputElement>("library-search-input"), text);
  await act(async () => {
    await expect.poll(() => answers).toHaveProperty(text.trim());
  });
}

beforeEach(() => {
  answers = {};
  const search = ({ q = "" }) => {
    answers[q] = Promise.withResolvers();
    return answers[q].promise;
  };
  setRepositories({ catalog: { search } as never });
});

test("a late answer to what was typed before doesn't push away the books asked for since", async () => {
  await showScreen(<LibraryTab />);
  const isSaid = (key: MainKey) => document.querySelector("main")?.textContent.includes(tWithMessages("en", key));
  expect([isSaid("library.searchHint.title"), isSaid("library.noResults")]).toEqual([true, false]);
  await ask("wald");
  await ask("see ");
  answers.see?.resolve(pageOf("Am See"));
  await settle();
  answers.wald?.resolve(pageOf("Im Wald"));
  await settle();
  expect(document.body.textContent).toContain("Am See");
  expect(document.body.textContent).not.toContain("Im Wald");
  expect(byTestId("page-toolbar").textContent).toContain("1 result");

  for (const text of ["m", "mo"]) type(byTestId<HTMLInputElement>("library-search-input"), text);
  expect(document.body.textContent).not.toContain("Am See");
  await ask("moor");
  expect(Object.keys(answers)).toEqual(["wald", "see", "moor"]);
  answers.moor?.resolve(pageOf());
  await settle();
  expect(isSaid("library.noResults")).toBe(true);
  expect(byTestId("page-toolbar").textContent).not.toContain("result");
  // Blanks are nothing to look for.
  type(byTestId<HTMLInputElement>("library-search-input"), "  ");
  expect([document.querySelector("[data-testid=library-loading]"), isSaid("library.noResults")]).toEqual([null, true]);
});

test("a search that failed can be tried again, and so can a book that didn't come, of which only its reader hears", async () => {
  await showScreen(<LibraryTab />);
  await ask("wald");
  answers.wald?.reject(new HttpError(500, "", ""));
  await settle();
  expect(byTestId("error-banner").textContent).not.toContain(tWithMessages("en", "login.networkError"));
  await ask("see");
  answers.see?.reject(new Error("offline"));
  await settle();
  expect(byTestId("error-banner").textContent).toContain(tWithMessages("en", "login.networkError"));
  delete answers.see;
  click(byTestId("error-banner").querySelector("button")!);
  await act(async () => {
    await expect.poll(() => answers).toHaveProperty("see");
  });
  answers.see!.resolve(pageOf("Im Wald", "Am See"));
  await settle();

  const text = Promise.withResolvers<null>();
  const fetchCatalogBytes = vi.fn(() => text.promise);
  setRepositories({ library: { fetchCatalogBytes } as never });
  const buttons = [...document.querySelectorAll<HTMLButtonElement>("[data-testid=library-add-btn]")];
  for (const _press of [1, 2]) click(buttons[0]!);
  expect([fetchCatalogBytes.mock.calls.length, ...buttons.map(({ disabled }) => disabled)]).toEqual([1, false, true]);
  text.resolve(null);
  await settle();
  expect(useReaderStore.getState().toastMessage).toContain("failed");
  expect(buttons.map(({ disabled }) => disabled)).toEqual([false, false]);

  useReaderStore.setState({ toastMessage: null });
  click(buttons[0]!);
  setMirrorOwner("the next reader", true);
  await settle();
  expect(useReaderStore.getState().toastMessage).toBeNull();
});

test("a book that is wanted on this computer only goes nowhere else", async () => {
  const [memory, backend] = [installMemoryDatabase(), installCannedBackend()];
  await adoptMirror({ id: "ann", isGuest: false });
  useAuthStore.setState({ user: { id: "ann" } as never });
  vi.stubGlobal("Worker", ImportWorker);
  const fetchCatalogBytes = async () => "Der rote Fuchs lief durch den Wald und suchte den Weg nach Hause.\n";
  setRepositories({ books: HybridBooksRepository, library: { fetchCatalogBytes } as never });
  const shown = await showScreen(<LibraryTab />);
  await ask("wald");
  answers.wald?.resolve({ hits: [bookOf("Im Wald"), { ...bookOf("Bilder"), formats: {} }], totalHits: 2 });
  await settle();
  const buttons = [...document.querySelectorAll<HTMLButtonElement>("[data-testid=library-add-btn]")];
  // The second book has no text to be read.
  expect(buttons.map(({ disabled }) => disabled)).toEqual([false, true]);
  backend.answers["POST /api/v1/users/me/books"] = new Response("{}", { status: 409 });
  const isTold = async (why: MainKey) => {
    click(buttons[0]!);
    await act(async () => {
      await expect.poll(() => useReaderStore.getState().toastMessage).toBe(tWithMessages("en", why));
    });
  };
  await isTold("upload.duplicate");
  backend.requests.length = 0;
  click(byTestId("library-local-only-toggle"));
  const refusal = "BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END";
  await memory.database.run(`CREATE TRIGGER full BEFORE INSERT ON hybrid_books ${refusal}`, []);
  await isTold("upload.errors.diskFull");
  await memory.database.run("DROP TRIGGER full", []);
  click(buttons[0]!);
  const address = async () => {
    await settle();
    return shown.address;
  };
  await expect.poll(address).toMatch(/^\/read\/local_/);
  expect(backend.requests.filter(([line]) => line.startsWith("POST"))).toEqual([]);
  vi.unstubAllGlobals();
  memory.close();
});
