// @vitest-environment happy-dom
import { act } from "react";
import { beforeEach, expect, test } from "vitest";
import { HttpError } from "#core/base/http/HttpError.ts";
import { tWithMessages } from "#core/base/locale/messages.ts";
import type { CatalogBook } from "#core/data/backend/records/catalog.ts";
import { setMirrorOwner } from "#core/data/mirror/owner.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { byTestId, click, settle, type } from "#design/testing/render.ts";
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
  await ask("wald");
  await ask("see ");
  answers.see?.resolve(pageOf("Am See"));
  await settle();
  answers.wald?.resolve(pageOf("Im Wald"));
  await settle();
  expect(document.body.textContent).toContain("Am See");
  expect(document.body.textContent).not.toContain("Im Wald");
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
  setRepositories({ library: { fetchCatalogBytes: () => text.promise } as never });
  const buttons = [...document.querySelectorAll<HTMLButtonElement>("[data-testid=library-add-btn]")];
  click(buttons[0]!);
  expect(buttons[1]!.disabled).toBe(true);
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
