// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { installMemoryPlatform } from "../registry/testing/memoryPlatform.ts";
import { loadMessages, tWithMessages } from "./messages.ts";
import { hydrateLocale, useLocaleStore } from "./useLocaleStore.ts";

// Alone in its file: the texts of "it" must not have been read yet.
test("of two languages picked in a row the last one stays, though its texts are there first", async () => {
  const { setLocale } = useLocaleStore.getState();
  await loadMessages("de");
  // Both calls store their choice before they first wait, so the storage says "de" by the time
  // either goes on. German is set at once; when the Italian texts arrive, `setLocale` finds "de"
  // stored and leaves the locale alone.
  await Promise.all([setLocale("it"), setLocale("de")]);
  expect(useLocaleStore.getState().locale).toBe("de");
});

test("the language that was picked is there with its texts after a restart", async () => {
  const { storage } = installMemoryPlatform();
  const current = () => {
    const { locale } = useLocaleStore.getState();
    // `tWithMessages` throws if the catalog isn't read, so getting past this line proves that the
    // texts are there.
    return [locale, tWithMessages(locale, "toast.pageLoadFailed") !== ""];
  };
  const restart = async () => {
    // Only the store is reset; the storage keeps the choice that hydration has to find.
    useLocaleStore.setState({ locale: "en" });
    await hydrateLocale();
    return current();
  };
  await useLocaleStore.getState().setLocale("nl");
  expect([current(), await restart()]).toEqual(Array(2).fill(["nl", true]));
  // A link or a test can ask for a language.
  await hydrateLocale("fr");
  // An explicit language is stored as well, so a later start without one still finds "fr".
  expect([current(), await restart()]).toEqual(Array(2).fill(["fr", true]));
  storage.set("corvane-ui-locale", "xx");
  expect(await restart()).toEqual(["en", true]);
});
