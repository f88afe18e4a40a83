// @vitest-environment happy-dom
import { beforeEach, expect, test } from "vitest";
import type { AuthUser } from "#core/data/backend/AuthApi.ts";
import { sessionOwnsMirror, setMirrorOwner } from "#core/data/mirror/owner.ts";
import { readAccountRecord, writeAccountRecord } from "#core/session/accountRecord.ts";
import { endSession } from "#core/session/sessionEnd.ts";
import { desktopSessionProvider, SESSION_TOKEN_KEY } from "./desktopSessionProvider.ts";

const stored = () => localStorage.getItem(SESSION_TOKEN_KEY);
/**
 * The header that a request would carry if it were made now.
 */
const sent = () => desktopSessionProvider.getRequestHeaders().Authorization;

beforeEach(() => localStorage.clear());

test("a session that ends still sends its last words, and the next one waits for them", async () => {
  await desktopSessionProvider.onSessionEstablished("Ida's");
  expect(sent()).toBe("Bearer Ida's");
  const lastWords = Promise.withResolvers<void>();
  desktopSessionProvider.onSessionEnding?.();
  void endSession(lastWords.promise);
  // Not awaited yet: it must hang until Ida's last words are through.
  const next = desktopSessionProvider.onSessionEstablished("Ben's");
  await Promise.resolve();
  // Once the session is ending, its token is gone from the storage, but requests still carry it
  // until onSessionCleared. Ben's token is in neither place yet.
  expect([stored(), sent()]).toEqual([null, "Bearer Ida's"]);
  desktopSessionProvider.onSessionCleared();
  expect(sent()).toBeUndefined();
  lastWords.resolve();
  await next;
  expect(sent()).toBe("Bearer Ben's");
});

test("with each session it is open anew whose it is", async () => {
  // Beginning and clearing a session must both forget the owner. The second function is passed on
  // without its object, so it can't rely on "this".
  const changes = [() => desktopSessionProvider.onSessionEstablished("Ben's"), desktopSessionProvider.onSessionCleared];
  for (const change of changes) {
    // Written anew in each round, since the change before has removed both the account record and
    // the claim to the mirror.
    writeAccountRecord({ id: "ida" } as AuthUser);
    setMirrorOwner("ida", true);
    await change();
    expect([sessionOwnsMirror(), readAccountRecord()]).toEqual([false, null]);
  }
});
