import { expect, test } from "vitest";
import { getDictCache } from "#core/data/dictionary/DictCache.ts";
import {
  getBooksRepository,
  getReviewRepository,
  type Repositories,
  setRepositories,
} from "#core/data/repositories.ts";
import { isProviderRegistered, setStorageProviders } from "#core/text/search/storageProviders.ts";
import { resolveApiUrl, setApiOrigin } from "./apiOrigin.ts";
import { sessionProvider, setSessionProvider } from "./sessionProvider.ts";

test("the API origin loses its trailing slashes and prefixes only paths", () => {
  expect(() => resolveApiUrl("/x")).toThrow("core: apiOrigin not registered — call setApiOrigin at boot");
  setApiOrigin("https://books.example///");
  expect(resolveApiUrl("/api/v1/books")).toBe("https://books.example/api/v1/books");
  expect(resolveApiUrl("https://elsewhere.example/x")).toBe("https://elsewhere.example/x");
  setApiOrigin("");
  expect(resolveApiUrl("/x")).toBe("/x");
});

test("a repository fetched before it is registered works afterwards, also through a method kept aside", () => {
  const books = getBooksRepository() as unknown as { title(): string };
  expect(() => books.title).toThrow("core: booksRepository not registered — call setRepositories at boot");
  const registered = {
    name: "shelf",
    title() {
      return this.name;
    },
  };
  setRepositories({ books: registered } as unknown as Partial<Repositories>);
  setRepositories({ notes: {} } as unknown as Partial<Repositories>);
  const { title } = books;
  expect(title()).toBe("shelf");
  expect(() => getReviewRepository().submitGrade).toThrow("reviewRepository not registered");
});

test("a new set of storage providers replaces the old one whole", () => {
  setStorageProviders({ dictCache: { get: async () => null } as never });
  expect(isProviderRegistered("dictCache")).toBe(true);
  setStorageProviders({});
  expect(isProviderRegistered("dictCache")).toBe(false);
  expect(() => getDictCache().get).toThrow("core: dictCache not registered — call setStorageProviders at boot");
});

test("a failing session provider adds no headers and fails nothing", async () => {
  setSessionProvider({
    getRequestHeaders() {
      throw new Error("locked");
    },
    onSessionEstablished: () => Promise.reject(new Error("locked")),
    onSessionCleared() {},
  });
  expect(sessionProvider.getRequestHeaders()).toEqual({});
  await expect(sessionProvider.onSessionEstablished("t")).resolves.toBeUndefined();
});

test("a session begins and ends once the provider is ready for it", async () => {
  const stored = Promise.withResolvers<void>();
  const done: string[] = [];
  setSessionProvider({
    getRequestHeaders: () => ({}),
    onSessionEstablished: (token) => stored.promise.then(() => void done.push(`${token} stored`)),
    onSessionEnding: () => void done.push("ending"),
    onSessionCleared: () => stored.promise.then(() => void done.push("cleared")),
  });
  const steps = [
    sessionProvider.onSessionEstablished("t").then(() => done.push("established")),
    sessionProvider.onSessionCleared().then(() => done.push("gone")),
  ];
  sessionProvider.onSessionEnding();
  stored.resolve();
  await Promise.all(steps);
  expect(done).toEqual(["ending", "t stored", "cleared", "established", "gone"]);
});
