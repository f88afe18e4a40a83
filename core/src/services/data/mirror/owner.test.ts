import { beforeEach, expect, test, vi } from "vitest";
import { onAccountNews, tellAccountNews } from "./accountNews.ts";
import { answerInTime } from "./answerInTime.ts";
import {
  onMirrorAdopted,
  ownersPresence,
  ownersSession,
  releaseMirror,
  setMirrorOwner,
  watchSession,
} from "./owner.ts";

beforeEach(() => setMirrorOwner("ann", true));

test("what was begun for one reader ends with the next, and outlives the same one's new session", async () => {
  const presence = ownersPresence();
  const checkSession = watchSession();
  checkSession();
  releaseMirror();
  expect(checkSession).toThrow();
  const onBack = vi.fn();
  const isBack = ownersSession(presence).then(onBack);
  // The mirror is theirs again, but they have no session.
  setMirrorOwner("ann", false);
  await new Promise((resolve) => setTimeout(resolve));
  expect(onBack).not.toHaveBeenCalled();
  // They sign in, and the session is refused at once.
  setMirrorOwner("ann", true);
  releaseMirror();
  await new Promise((resolve) => setTimeout(resolve));
  expect(onBack).not.toHaveBeenCalled();
  setMirrorOwner("ann", true);
  await isBack;
  expect(presence.aborted).toBe(false);
  checkSession();

  setMirrorOwner("ben", true);
  expect(presence.aborted).toBe(true);
  expect(checkSession).toThrow();
  await expect(ownersSession(presence)).rejects.toThrow();
  expect(ownersPresence().aborted).toBe(false);

  releaseMirror();
  const waiting = ownersSession(ownersPresence());
  setMirrorOwner("", false);
  await expect(waiting).rejects.toThrow();
});

test("nothing waits any more for what was answered in time", async () => {
  vi.useFakeTimers();
  expect(await answerInTime(Promise.resolve("answer"), async () => "mirrored")).toBe("answer");
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

test.each<[string, (listener: () => void) => () => void, () => void]>([
  ["a sign-in", onMirrorAdopted, () => setMirrorOwner("ann", true)],
  ["another computer's change", onAccountNews, () => tellAccountNews("b1")],
])("whoever has stopped listening hears no more of %s", (_what, listen, tell) => {
  const listener = vi.fn();
  const stop = listen(listener);
  tell();
  stop();
  tell();
  expect(listener).toHaveBeenCalledOnce();
});
