import { expect, test } from "vitest";
import { connectModels } from "./app/models.ts";
import { openBook } from "./app/reader.ts";
import { startModelServer } from "./model-server/startModelServer.ts";
import { startWithBooks } from "./startWithBooks.ts";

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
