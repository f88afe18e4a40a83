import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { connectModels } from "./app/models.ts";
import { openBook } from "./app/reader.ts";
import { installVoice, waitForSound } from "./app/speech.ts";
import { startModelServer } from "./model-server/startModelServer.ts";
import { startWithBackend } from "./startWithBackend.ts";
import { startWithBooks } from "./startWithBooks.ts";
import { startVoiceServer } from "./voice-server/startVoiceServer.ts";

const TEXT = `Kapitel 1

Der alte Fischer ging früh zum Wasser. Dort lag sein Boot.

${"Es regnete den ganzen Tag. ".repeat(200)}`;

test("the words of a page are reached, looked up, marked and selected by keys alone", async () => {
  const model = await startModelServer();
  const { program, addLocalBook, backend } = await startWithBooks();
  const { page } = program;
  model.answer("Word:", '{"pos": "adjective", "meaning": "old"}');
  model.answer("Analyze these", '[{"originalText": "alte Fischer", "translation": "old fisherman"}]');
  await connectModels(program, model);
  await openBook(program, addLocalBook("Fischer", TEXT, {}, "de"));
  const focused = () => page.evaluate(() => document.activeElement?.textContent);
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  // As long as no word was reached, the arrows turn pages, also after a click.
  await press("ArrowRight");
  await page.getByTestId("page-indicator").filter({ hasText: /^2/ }).waitFor();
  await page.locator(".reader-content").click({ position: { x: 1, y: 1 } });
  await press("ArrowLeft");
  await page.getByTestId("page-indicator").filter({ hasText: /^1/ }).waitFor();
  // What was clicked is left by the keys that turn pages, and shows no ring on each of them.
  await page.locator('[data-instance="next-page-btn"]').click();
  await press("PageUp");
  expect(await page.evaluate(() => document.activeElement?.localName)).toBe("main");
  // Nor does a card that was used with the mouse leave the arrows on a word.
  await page.locator('[data-word="früh"]').click();
  await program.click("mark-vocab-btn");
  await page.locator('[data-word="früh"][data-kind="marked"]').waitFor();
  await press("Escape");
  await expect.poll(() => page.evaluate(() => document.activeElement?.localName)).toBe("main");
  await page.locator('[data-instance="add-bookmark-btn"]').click();
  await page.getByTestId("bookmark-label-input").waitFor();
  await press("Escape");
  await expect.poll(() => page.evaluate(() => document.activeElement?.localName)).toBe("main");
  await page.locator(".reader-content").click({ position: { x: 1, y: 1 } });
  await press("Tab", "Shift+Tab");
  await expect.poll(focused).toBe("Kapitel");
  await press("ArrowDown", "ArrowUp", "ArrowRight", "ArrowRight", "ArrowRight");
  expect(await focused()).toBe("alte");

  await press("Enter");
  await page.getByRole("dialog", { name: "alte" }).getByText("old").waitFor();
  await press("Tab", "Tab", "Enter");
  await page.locator('[data-word="alte"][data-kind="marked"]').waitFor();
  await press("Escape");
  await expect.poll(focused).toBe("alte");

  await press("Shift+ArrowRight");
  await page.getByTestId("analyze-btn").waitFor();
  await press("Tab", "Enter");
  await page.getByTestId("analysis-translation").waitFor();
  expect(model.requests.at(-1)?.body.messages?.at(-1)?.content).toContain("alte Fischer");
  await press("Escape");
  await expect.poll(focused).toBe("Fischer");
  await press("PageDown");
  await expect.poll(focused).not.toBe("Fischer");
  expect(await page.locator(".reader-content").evaluate((text) => text.contains(document.activeElement))).toBe(true);
  await press("Escape", "ArrowLeft");
  await page.getByTestId("page-indicator").filter({ hasText: /^1/ }).waitFor();

  await openBook(program, addLocalBook("聊斋志异", "从前有一个人。他住在山里。", {}, "zh"));
  await press("Tab");
  await expect.poll(focused).toBe("从前");
  await press("ArrowRight", "Shift+ArrowRight");
  expect(await page.evaluate(() => getSelection()?.toString())).toBe("有一个人");
  await model.close();
  await backend.close();
});

/** Runs in the page. What is wrong with the focus, if anything: it is nowhere, out of sight, or can't be seen. */
function focusFault(): string | undefined {
  const focused = document.activeElement as HTMLElement;
  const name = `<${focused.localName} class="${focused.className}">`;
  if (focused === document.body) return "the focus is nowhere";
  const [box] = focused.getClientRects();
  if (!box) return `${name} has no place`;
  const isSeen = [box.left + 2, (box.left + box.right) / 2].some((x) => {
    const seen = document.elementFromPoint(x, (Math.max(0, box.top) + Math.min(box.bottom, innerHeight)) / 2);
    return seen && (focused.contains(seen) || seen.contains(focused));
  });
  if (!isSeen) return `${name} is out of sight`;
  // A field has its cursor or a darker line, and what holds others needs no ring.
  const needsNone = focused.matches('input, textarea, select, main, [tabindex="-1"]:is(aside, section, div)');
  return needsNone || getComputedStyle(focused).outlineStyle !== "none" ? undefined : `${name} has no ring`;
}

/** Presses keys as somebody without a mouse, who has to see after each where they are. */
function keyboardOf(page: Page) {
  let last = "";
  const press = async (...keys: string[]) => {
    for (const key of keys) {
      // Sooner, it would pass for the second half of a double press.
      if (key === "Enter" && last === key) await page.waitForTimeout(400);
      last = key;
      await page.keyboard.press(key);
      await expect.poll(() => page.evaluate(focusFault), { message: `after ${key}`, timeout: 5000 }).toBeUndefined();
    }
  };
  return {
    press,
    type: (text: string) => page.keyboard.type(text),
    /** Goes on by Tab until a control has the focus. */
    async goTo(control: Locator) {
      await control.first().waitFor({ state: "attached" });
      const isReached = () => control.evaluateAll((all) => all.includes(document.activeElement as HTMLElement));
      for (let presses = 0; !(await isReached()); presses += 1) {
        if (presses > 60) throw new Error(`Tab doesn't lead to ${control}`);
        await press("Tab");
      }
    },
  };
}

test("by keys alone: in, a book uploaded, read, noted, corrected, divided, asked about and heard, its words reviewed, out", async () => {
  const [model, voices] = await Promise.all([startModelServer(), startVoiceServer()]);
  const { program, backend } = await startWithBackend(voices.env);
  const { page } = program;
  const { press, type, goTo } = keyboardOf(page);
  const byId = (id: string) => page.locator(`[data-testid="${id}"], [data-instance="${id}"]`);
  const pressAt = async (id: string) => {
    await goTo(byId(id));
    await press("Enter");
  };
  model.answer("Word:", '{"pos": "adjective", "meaning": "old"}');
  model.answer("Warum?", "Darum.");

  await pressAt("login-guest");
  await pressAt("guest-dialog-start");
  // The tour of a new reader says where it is, and ends by a key.
  await page.getByRole("dialog").locator("[data-testid=tour-next]:focus").waitFor();
  await press("Escape");
  await connectModels(program, model);
  await page.reload();

  await pressAt("home-upload-btn");
  const choosing = page.waitForEvent("filechooser");
  await pressAt("drop-surface");
  await (await choosing).setFiles({ name: "Fischer.txt", mimeType: "", buffer: Buffer.from(TEXT) });
  await goTo(byId("upload-dest-local"));
  await press("Enter");
  await pressAt("dialog-cta");
  await page.getByRole("status").filter({ hasText: "Fischer" }).waitFor({ state: "attached" });
  await goTo(page.locator(".book-card-link"));
  await press("Enter");

  const goToText = () => goTo(page.locator(".reader-content *"));
  await goToText();
  await press("ArrowRight", "ArrowRight", "ArrowRight", "Enter");
  await pressAt("mark-vocab-btn");
  await page.locator("[data-kind=marked]").waitFor();
  await press("Escape");

  await press("Shift+ArrowRight");
  await pressAt("note-btn");
  await byId("note-title-input").waitFor();
  await type("Wer");
  await press("Tab");
  await type("An old man");
  await press("Control+Enter");
  await page.locator("[data-kind=noted]").first().waitFor();

  await press("ArrowRight", "Shift+ArrowRight");
  await pressAt("fix-text-btn");
  await byId("paragraph-fix-textarea").waitFor();
  await type("Neu. ");
  await pressAt("paragraph-fix-save");
  await page.locator('[data-word="Neu"]').waitFor();

  const openFromMenu = async (item: string) => {
    await pressAt("reader-menu-btn");
    while (!(await byId(item).evaluate((row) => row === document.activeElement))) await press("ArrowDown");
    await press("Enter");
  };
  await openFromMenu("toc-btn");
  await pressAt("toc-edit-btn");
  await goToText();
  await press("ArrowRight", "Shift+ArrowRight");
  const title = await page.evaluate(() => String(getSelection()));
  await pressAt("toc-add-confirm");
  await pressAt("toc-save-btn");
  await openFromMenu("toc-btn");
  await byId("toc-entry-title").filter({ hasText: title }).waitFor();
  await press("Escape");
  expect(await byId("reader-menu-btn").evaluate((button) => button === document.activeElement)).toBe(true);

  await openFromMenu("chat-btn");
  await byId("chat-input").waitFor();
  await type("Warum?");
  await press("Enter");
  await page.getByRole("status").filter({ hasText: "Darum." }).waitFor({ state: "attached" });
  await pressAt("chat-close");

  await installVoice(program, "de_DE-anna-medium");
  await pressAt("listen-btn");
  await pressAt("reader-notice-generate");
  await waitForSound(program);
  await pressAt("dock-play");

  await pressAt("reader-back-btn");
  await goTo(page.locator("[role=tab][aria-selected=true]"));
  await press("ArrowRight");
  await pressAt("vocab-review-cta");
  await goTo(byId("flashcard"));
  await press("Enter");
  await page.getByRole("status").filter({ hasText: "old" }).waitFor({ state: "attached" });
  await pressAt("review-grade-know");
  await byId("review-complete").waitFor();
  await pressAt("review-back");

  await pressAt("user-menu-btn");
  while (!(await byId("user-menu-signout").evaluate((row) => row === document.activeElement))) await press("ArrowDown");
  await press("Enter");
  await byId("login-guest").waitFor();
  await Promise.all([model.close(), backend.close()]);
});

test("in a window enlarged four times, nothing hides what the keys lead to", async () => {
  const { program, addLocalBook, backend } = await startWithBooks();
  const { page } = program;
  const { press } = keyboardOf(page);
  await page.setViewportSize({ width: 320, height: 256 });
  const bookId = addLocalBook("Fischer", TEXT, {}, "de");
  const views = [
    { path: "/", shown: "book-card-title", last: "book-delete-btn" },
    { path: `/books/${bookId}/settings`, shown: "book-meta-language", last: "book-meta-language" },
  ];
  for (const { path, shown, last } of views) {
    await page.goto(new URL(path, page.url()).href);
    await page.getByTestId(shown).waitFor();
    const isAtLast = () => page.evaluate((id) => (document.activeElement as HTMLElement).dataset.testid === id, last);
    let presses = 0;
    for (; !(await isAtLast()); presses += 1) await press("Tab");
    for (; presses > 1; presses -= 1) await press("Shift+Tab");
  }
  await backend.close();
});
