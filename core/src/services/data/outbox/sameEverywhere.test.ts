import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import type { Control } from "../../../../../local-backend/Control.ts";
import { HybridBooksRepository as books } from "../books/HybridBooksRepository.ts";
import { HybridPreferencesRepository as preferences } from "../preferences/HybridPreferencesRepository.ts";
import { installMemoryDatabase } from "../sqlite/testing/memoryBridge.ts";
import { getOutbox } from "./Outbox.ts";
import { getOutboxProcessor } from "./OutboxProcessor.ts";
import { atBackend, contentsOf, inMirror, overviewsAtBackend, overviewsHere } from "./testing/contents.ts";
import { everyWrite, fillBook, leftByEveryWrite } from "./testing/everyWrite.ts";
import { startWithBackend } from "./testing/startWithBackend.ts";
import { createAccount, signIn, uploadBook } from "./testing/testAccount.ts";

// The test moves the clock, so that each record has a time of its own by which lists are ordered.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"] }));
afterEach(() => void vi.useRealTimers());
const passMinute = () => vi.setSystemTime(Date.now() + 60_000);

const account = { ...atBackend, ...overviewsAtBackend };
const computer = { ...inMirror, ...overviewsHere };

test.each<[string, (control: Control) => unknown]>([
  ["with the backend", () => {}],
  ["without it", (control) => control.setOutage("refuse")],
  ["while its answers are lost", (control) => control.answerNext({ path: "*", lose: true, times: everyWrite.length })],
])("what a reader writes %s is whole in the account and on both their computers", async (_how, disturb) => {
  installMemoryPlatform();
  const { backend } = await startWithBackend();
  const control = backend.control!;
  const reader = await createAccount(backend.origin);
  await signIn(backend.origin, reader);
  const bookId = await uploadBook("Band 1");
  await books.updateMetadata({ action: "metadata", bookId, author: "A. Fuchs", language: "nl", isbn: "978-3" });
  const all = (side: typeof account, ownTimes?: string[]) => contentsOf(side, [bookId], ownTimes);
  await all(computer);
  const book = await fillBook(bookId);
  await getOutboxProcessor().drain();

  await disturb(control);
  for (const write of everyWrite) {
    passMinute();
    // The beginning of the book, at offset 0, is a place like any other.
    await write(book, 0);
  }
  await preferences.putBookSettings(bookId, { fontSize: 3, recallKinds: ["circle"] });
  await control.reset();
  passMinute();
  await getOutboxProcessor().drain();
  expect(await getOutbox().list()).toEqual([]);

  await control.setOutage("refuse");
  const learnt = await all(inMirror);
  await control.reset();
  expect(learnt).toEqual(await all(atBackend));
  const reviewTimes = ["nextReviewAt", "lastReviewedAt"];
  const inAccount = await all(account, reviewTimes);
  expect(inAccount).toMatchObject([leftByEveryWrite(bookId, 0)]);
  expect(await all(computer, reviewTimes)).toEqual(inAccount);
  await control.setOutage("refuse");
  expect(await all(computer, reviewTimes)).toEqual(inAccount);

  await control.reset();
  installMemoryPlatform();
  const second = installMemoryDatabase();
  await signIn(backend.origin, reader);
  const whole = await all(account, []);
  expect(await all(computer, [])).toEqual(whole);
  await control.setOutage("refuse");
  expect(await all(computer, [])).toEqual(whole);
  second.close();
});
