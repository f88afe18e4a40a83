// @vitest-environment happy-dom
import { act } from "react";
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { loadMessages } from "#core/base/locale/messages.ts";
import { createLogger, setLogger } from "#core/base/logging/clientLogger.ts";
import { setFontLookup } from "#core/base/registry/fontLookup.ts";
import { installSecureDisk } from "#core/base/registry/testing/secureDisk.ts";
import type { HybridPreferencesRepository } from "#core/data/preferences/HybridPreferencesRepository.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { ReadingPreferences } from "#core/reader/preferences/readingPreferences.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { getTranslationConfig, saveTranslationConfig } from "#core/study/llm/config/translationConfig.ts";
import { byTestId, click, press, render, settle, type } from "#design/testing/render.ts";
import { desktopFontLookup } from "#src/adapters/desktopFontLookup.ts";
import { DangerZone } from "./account/DangerZone.tsx";
import { ManageKeysPanel } from "./account/ManageKeysPanel.tsx";
import { NicknameRow } from "./account/NicknameRow.tsx";
import { type FieldDraft, useFieldDraft } from "./book/useFieldDraft.ts";
import { DesktopReadingSettings } from "./reading/DesktopReadingSettings.tsx";
import { firstFontFor } from "./reading/firstFontFor.ts";

/**
 * Kept outside the setup so that a test can fill the disk and make saving fail.
 */
let disk: ReturnType<typeof installSecureDisk>;

beforeAll(async () => {
  // Both of the logger's outputs do nothing, so the failures that these tests provoke on purpose
  // don't clutter the results.
  setLogger(
    createLogger(
      () => {},
      () => {},
    ),
  );
  // The fonts expected further down come from the desktop's real lookup, which has to be in place
  // before firstFontFor is called.
  setFontLookup(desktopFontLookup);
  disk = installSecureDisk();
  // Some tests compare visible English text, so the messages must be there before anything is
  // rendered.
  await loadMessages("en");
});

beforeEach(() => {
  // The disk is shared by all tests: one that fails while it is full would otherwise make later
  // ones fail too.
  disk.isFull = false;
});

test("a key is gone when it is said to be: not while it is still on the disk", async () => {
  // Two keys are saved, so that removing the first can be seen to leave the second alone.
  await saveTranslationConfig({ provider: "openai", model: "gpt-4o", apiKeys: { openai: "sk-1", groq: "gsk-2" } });
  render(<ManageKeysPanel onBack={() => {}} />);
  await settle();
  click(byTestId("manage-key-remove"));

  // The disk is filled only after the question has been opened, so it is the confirmed removal
  // that fails. The row must then still offer to remove the key.
  disk.isFull = true;
  click(byTestId("manage-key-remove-confirm"));
  await settle();
  expect(byTestId("manage-key-openai").textContent).toContain("Remove key");

  disk.isFull = false;
  // The question is still open after the failure, so it can be confirmed again without pressing
  // remove first.
  click(byTestId("manage-key-remove-confirm"));
  await settle();
  expect(byTestId("manage-key-openai").textContent).toBe("OpenAI · gpt-4oSet up");
  expect((await getTranslationConfig()).apiKeys).toEqual({ openai: "", groq: "gsk-2" });
  // The OpenAI row has no key left to remove, so the same test id now leads to the Groq key.
  click(byTestId("manage-key-remove"));
  click(byTestId("manage-key-remove-confirm"));
  await settle();
  expect((await getTranslationConfig()).apiKeys).toEqual({ openai: "", groq: "" });
});

test("settings that could not be loaded are loaded when their reader asks again", async () => {
  let isBroken = true;
  // Only the method that loading needs is supplied; isBroken is read at each call, so the same
  // repository can fail first and succeed later.
  const preferences: Partial<typeof HybridPreferencesRepository> = {
    async getReadingPrefs() {
      if (isBroken) throw new Error("damaged");
      return { prefs: { ...ReadingPreferences.DEFAULT, fontSize: 25, fontSizeIsDefault: false } };
    },
  };
  setRepositories({ preferences: preferences as typeof HybridPreferencesRepository });
  // The load settles without throwing although the repository does: the failure shows up as the
  // store's status, which brings up the banner.
  await useReadingPrefsStore.getState().load();
  render(<DesktopReadingSettings />);
  const retry = byTestId("error-banner").querySelector("button")!;
  // This has to come before the click, which starts the second load.
  isBroken = false;
  click(retry);
  await settle();
  expect(byTestId("settings-font-size-value").textContent).toBe("25");
});

/**
 * Field writes its latest draft into field on each render, so the test can call the hook's
 * functions and read its value from outside. isSaved is what the next save will answer.
 */
let isSaved: boolean;
let field: FieldDraft;
function Field() {
  field = useFieldDraft("Alt", async () => isSaved);
  return null;
}

test("what was typed into a field stays there until it is saved", async () => {
  isSaved = false;
  render(<Field />);
  act(() => field.onChange("Neu"));
  await act(() => field.onCommit());
  expect(field.value).toBe("Neu");
  isSaved = true;
  // Not awaited yet, so that the next change is typed while the save is still under way. When that
  // save of "Neu" ends, it must not throw away "Neuer".
  const saving = act(() => field.onCommit());
  act(() => field.onChange("Neuer"));
  await saving;
  expect(field.value).toBe("Neuer");
  await act(() => field.onCommit());
  // Once a save succeeds with nothing typed since, the draft is dropped and the field shows the
  // value it was given. That is still "Alt", because Field never passes another.
  expect(field.value).toBe("Alt");
});

// "zh" and "zh-HK" must get different fonts, so the script counts and not just the language. The
// last row is no known language and falls back to the usual font.
test.each([
  ["de", "eb-garamond"],
  ["ru", "eb-garamond"],
  ["zh", "noto-serif-sc"],
  ["zh-HK", "lxgw-wenkai-tc"],
  ["ja", "noto-serif-jp"],
  ["none of the table", "eb-garamond"],
])("a font of its own for %s begins with one that has its characters", (language, font) => {
  expect(firstFontFor(language)).toBe(font);
});

test("an account that couldn't be deleted is asked about again, and nobody is signed out", async () => {
  useAuthStore.setState({ user: { id: "ann" } as never, loading: false });
  // Every attempt is rejected, so the second round starts from a failed deletion as well.
  const deleteAccount = vi.fn().mockRejectedValue(new Error("offline"));
  setRepositories({ auth: { deleteAccount } as never });
  render(<DangerZone />);
  // Opening the question, cancelling it and opening it again must not delete anything yet.
  click(byTestId("settings-delete-account"));
  click(byTestId("confirm-action-cancel"));
  click(byTestId("settings-delete-account"));
  expect(deleteAccount).not.toHaveBeenCalled();
  for (const times of [1, 2]) {
    // Two presses come before anything settles, but count as one attempt: the total is 1 after the
    // first round and 2 after the second. The second round also shows that the question can be
    // confirmed again after a failure.
    for (const _press of [1, 2]) click(byTestId("settings-confirm-delete"));
    await settle();
    expect(deleteAccount).toHaveBeenCalledTimes(times);
  }
  expect(useReaderStore.getState().toastMessage).not.toBeNull();
  expect(useAuthStore.getState().user?.id).toBe("ann");
});

test("a name that has changed is saved by Enter or by leaving its field, and stays in there until it is", async () => {
  // Only the first call is rejected; later ones return nothing, which counts as saved.
  const updateNickname = vi.fn<(name: string) => Promise<void>>().mockRejectedValueOnce(new Error("offline"));
  useAuthStore.setState({ updateNickname });
  render(<NicknameRow name="Ada" />);
  // Looked up anew each time, because the input exists only while the name is being edited; null
  // means that the field has closed.
  const field = () => document.querySelector<HTMLInputElement>("[data-testid=settings-nickname-input]");
  const edit = (name: string) => {
    click(byTestId("settings-nickname-edit"));
    expect(field()?.value).toBe("Ada");
    type(field()!, name);
  };
  // Apart from the space at its end this is the old name, so the field closes and nothing is sent.
  edit("Ada ");
  press(field()!, "Enter");
  await settle();
  expect([field(), updateNickname.mock.calls]).toEqual([null, []]);

  edit("Ada L.");
  // An Enter that belongs to an input method's composition only accepts the characters, so it must
  // not save.
  press(field()!, "Enter", { isComposing: true });
  expect(updateNickname).not.toHaveBeenCalled();
  press(field()!, "Enter");
  await settle();
  expect(field()?.value).toBe("Ada L.");
  // The first save failed and left the field open with what was typed. Leaving the field tries
  // again with the same name, hence two equal calls.
  act(() => field()!.blur());
  await settle();
  expect([field(), updateNickname.mock.calls]).toEqual([null, [["Ada L."], ["Ada L."]]]);

  // The press on "Save" leaves the field its focus: it would be saved before, and the button say "Edit".
  edit("Ada K.");
  // The event is made by hand so that defaultPrevented can be read afterwards. It has to be
  // cancelable, or preventing its default would have no effect.
  const down = new MouseEvent("mousedown", { bubbles: true, cancelable: true });
  act(() => void byTestId("settings-nickname-edit").dispatchEvent(down));
  click(byTestId("settings-nickname-edit"));
  await settle();
  expect([down.defaultPrevented, field(), updateNickname.mock.lastCall]).toEqual([true, null, ["Ada K."]]);

  edit("Eda");
  press(field()!, "Escape");
  // Escape gives up the change: the old name is shown and the count stays at 3, two calls for "Ada
  // L." and one for "Ada K."
  expect([byTestId("settings-nickname-display").textContent, updateNickname.mock.calls.length]).toEqual(["Ada", 3]);
});
