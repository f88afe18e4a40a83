import { expect, test } from "vitest";
import { signInAsGuest } from "./app/account.ts";
import { shownText, waitForText } from "./app/reader.ts";
import { startWithBackend } from "./startWithBackend.ts";

test("a guest finds a book in the catalog and reads it; without network the catalog says why it is empty", async () => {
  const { program, backend } = await startWithBackend();
  const { page } = program;
  const results = page.getByTestId("library-result-grid");
  const cardOf = (title: string) => results.locator(".library-card").filter({ hasText: title });
  await signInAsGuest(program);
  await program.click("home-tab-library");

  for (const [text, note] of [
    ["  ", "No books match this search."],
    ["", "Type to search."],
  ] as const) {
    await page.getByTestId("library-search-input").fill(text);
    await page.getByText(note).waitFor();
  }
  await page.keyboard.insertText("一页书".repeat(1000));
  await page.getByText("No books match this search.").waitFor();
  expect(await page.getByTestId("error-banner").count()).toBe(0);

  await backend.control!.setOutage("drop");
  await page.getByTestId("library-search-input").fill("Corvane");
  await page.getByTestId("error-banner").waitFor();
  expect(await page.getByTestId("error-banner").textContent()).toContain("Network error");
  await backend.control!.setOutage(null);
  await page.getByTestId("error-banner").getByRole("button").click();
  await results.waitFor();
  expect(await cardOf("The Silent Shelf").getByRole("button").isDisabled()).toBe(true);

  // A late answer to an earlier question changes nothing.
  backend.control!.answerNext({ path: "/api/v1/books", delayMs: 1500 });
  const asked = page.waitForRequest(/q=ferry/);
  await page.getByTestId("library-search-input").fill("ferry");
  const late = (await asked).response();
  await page.getByTestId("library-search-input").fill("kafka");
  await expect.poll(() => cardOf("Die Verwandlung").count()).toBe(1);
  await (await late)?.finished();
  await page.evaluate(() => new Promise(requestAnimationFrame));
  expect(await results.locator(".library-card").count()).toBe(1);

  await page.getByTestId("library-local-only-toggle").check();
  await cardOf("Die Verwandlung").getByRole("button").click();
  await waitForText(program);
  expect(await shownText(program)).toContain("Franz Kafka");
  expect(page.url()).toContain("local_");
  await backend.close();
});
