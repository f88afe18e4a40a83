import { expect, test } from "vitest";
import { VENDORS } from "#core/study/llm/providers/vendors.ts";
import { signIn, signOut } from "./app/account.ts";
import { askBook, openChat, storeModelSettings } from "./app/models.ts";
import { openBook } from "./app/reader.ts";
import { waitForShelf } from "./app/shelf.ts";
import type { Program } from "./driver.ts";
import { startModelServer } from "./model-server/startModelServer.ts";
import { ANNA } from "./startWithBackend.ts";
import { startWithBooks } from "./startWithBooks.ts";

const TEXT = "Der alte Fischer ging früh zum Wasser.";

/** Taps a word of the open book and gives what is said about it. */
async function explain({ page }: Program, word: string): Promise<string | null> {
  await page.keyboard.press("Escape");
  await page.locator(`.reader-content [data-word="${word}"]`).click();
  return page.locator(".word-card-gloss").textContent();
}

test("typed keys serve after a restart, lie nowhere in clear, and are gone after signing out", async () => {
  const server = await startModelServer();
  server.answer("Word:", '{"pos": "noun", "meaning": "explained"}');
  const { program, addLocalBook, backend } = await startWithBooks({ CORVANE_LOCAL_LLM_URL: "http://127.0.0.1:9" });
  const { page } = program;
  const bookId = addLocalBook("Fischer", TEXT, {}, "de");
  const askedWith = () => server.requests.at(-1)?.headers.authorization;

  await program.goTo("/settings#ai");
  await page.getByTestId("cloud-input-custom").fill(`${server.openAiEndpoint}/`);
  await page.getByTestId("cloud-key-input-custom").fill(" typed-secret-1 ");
  await page.getByTestId("cloud-model-input-custom").fill("m");
  await page.keyboard.press("Enter");
  await page.getByTestId("cloud-row-custom").getByText("••••").waitFor();
  await openBook(program, bookId);
  expect(await explain(program, "Fischer")).toBe("explained");
  expect(askedWith()).toBe("Bearer typed-secret-1");

  // While a key is typed, it can be shown.
  await page.keyboard.press("Escape");
  await page.locator('[data-instance="reader-menu-btn"]').click();
  await program.click("reader-ai-settings-btn");
  await page.locator(".kf-eye").click();
  await page.getByTestId("api-key-input").fill("typed-secret-2");
  await program.click("llm-save-btn");
  await page.locator("[data-saved]").waitFor();

  await program.restart();
  await openBook(program, bookId);
  expect(await explain(program, "Wasser")).toBe("explained");
  expect(askedWith()).toBe("Bearer typed-secret-2");
  await expect.poll(() => program.filesHolding(server.openAiEndpoint)).not.toEqual([]);
  expect(program.filesHolding("typed-secret")).toEqual([]);
  expect(program.output()).not.toContain("typed-secret");

  await program.goTo("/");
  await waitForShelf(program);
  await signOut(program);
  await expect.poll(() => program.page.evaluate(() => localStorage.getItem("corvane-translation-config"))).toBeNull();
  await server.close();
  await backend.close();
});

test("every vendor explains, analyses and chats, also after an answer that was of no use", async () => {
  const server = await startModelServer();
  const { program, addLocalBook, backend } = await startWithBooks();
  const { page } = program;
  const bookId = addLocalBook("Fischer", TEXT, {}, "de");
  for (const [at, [vendor, { host, keyPrefix }]] of Object.entries(VENDORS).entries()) {
    server.reset();
    const words = TEXT.match(/\p{L}+/gu)!;
    const word = words[at]!;
    await storeModelSettings(program, {
      provider: vendor,
      apiKeys: { [vendor]: `${keyPrefix}0123456789abcdef` },
      model: "",
    });
    await openBook(program, bookId);
    await page.evaluate(
      ([from, to]) => {
        const send = globalThis.fetch;
        globalThis.fetch = (address, init) => send(String(address).replace(from, to), init);
      },
      [host, `${server.origin}/${vendor}`] as const,
    );

    server.answer("Word:", '{"pos": "other", "meaning": "I\'m sorry, but I can\'t assist with that."}', 1);
    await page.locator(`.reader-content [data-word="${word}"]`).first().click();
    await page.getByTestId("toast").getByText("assist").waitFor();
    server.answer("Word:", `{"pos": "other", "meaning": "by ${vendor}"}`);
    expect(await explain(program, word)).toBe(`by ${vendor}`);
    server.answer("Analyze these", '[{"translation": "He went early."}]');
    await program.click("analyse-sentence-btn");
    await expect.poll(() => page.getByTestId("analysis-translation").textContent()).toBe("He went early.");
    await page.keyboard.press("Escape");
    server.answer("Where?", `${vendor} says: here.`);
    await openChat(program);
    await askBook(program, "Where?");
    await expect.poll(() => page.getByTestId("chat-message").last().textContent()).toBe(`${vendor} says: here.`);
    expect(new Set(server.requests.map((request) => request.vendor))).toEqual(new Set([vendor]));
  }
  await server.close();
  await backend.close();
});

test("a model that runs on this computer is used unasked, and a cloud provider in its place only with leave", async () => {
  const local = await startModelServer();
  const cloud = await startModelServer();
  local.answer("Word:", '{"pos": "noun", "meaning": "from here"}');
  cloud.answer("Word:", '{"pos": "noun", "meaning": "from afar"}');
  const { program, addLocalBook, backend } = await startWithBooks({ CORVANE_LOCAL_LLM_URL: local.origin });
  const bookId = addLocalBook("Fischer", TEXT, {}, "de");
  await openBook(program, bookId);
  expect(await explain(program, "Fischer")).toBe("from here");
  await program.goTo("/");
  await waitForShelf(program);
  await signOut(program);
  await signIn(program, ANNA);
  await openBook(program, bookId);
  await expect.poll(() => program.log()).toMatch(/(boot scan synced config[\s\S]*){2}/);
  expect(await explain(program, "alte")).toBe("from here");

  const { page } = program;
  await page.evaluate((origin) => {
    const send = globalThis.fetch;
    globalThis.fetch = (address, init) => send(String(address).replace("https://api.deepseek.com", origin), init);
  }, cloud.origin);
  await program.goTo("/settings#ai");
  await page.getByTestId("cloud-input-deepseek").fill("sk-0123456789abcdef");
  await page.keyboard.press("Enter");
  await page.getByTestId("cloud-row-deepseek").getByText("cdef").waitFor();
  await local.close();

  await openBook(program, bookId);
  await page.locator('.reader-content [data-word="Wasser"]').click();
  await page.getByTestId("toast").waitFor();
  expect(cloud.requests).toEqual([]);

  await program.goTo("/settings#ai");
  await page.getByTestId("feature-fallback-toggle").check();
  await openBook(program, bookId);
  expect(await explain(program, "früh")).toBe("from afar");
  expect(cloud.requests).toHaveLength(1);
  await cloud.close();
  await backend.close();
});
