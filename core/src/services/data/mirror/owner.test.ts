import { beforeEach, expect, test } from "vitest";
import { ownersPresence, ownersSession, releaseMirror, setMirrorOwner, watchSession } from "./owner.ts";

beforeEach(() => setMirrorOwner("ann", true));

test("what was begun for one reader ends with the next, and outlives the same one's new session", async () => {
  const presence = ownersPresence();
  const checkSession = watchSession();
  checkSession();
  releaseMirror();
  expect(checkSession).toThrow();
  const isBack = ownersSession(presence);
  setMirrorOwner("ann", true);
  await isBack;
  expect(presence.aborted).toBe(false);
  checkSession();

  setMirrorOwner("ben", true);
  expect(presence.aborted).toBe(true);
  expect(checkSession).toThrow();
  await expect(ownersSession(presence)).rejects.toThrow();
  expect(ownersPresence().aborted).toBe(false);
});
