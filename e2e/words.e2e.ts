/*
 * Looks words up in the reader, marks them and colours sentences, with a model server that answers
 * by what a prompt contains. Each test starts a program and a backend of its own, and the answers
 * are laid down before the clicks that ask for them. Which words are marked or coloured is read
 * from attributes in the page, in the order of the text, and compared as a list.
 */
import { expect, test } from "vitest";
import { connectModels, storeModelSettings } from "./app/models.ts";
import { openBook, pageNumber, turnPage } from "./app/reader.ts";
import { addWords } from "./app/vocabulary.ts";
import type { Program } from "./driver.ts";
import { startModelServer } from "./model-server/startModelServer.ts";
import { startWithBooks } from "./startWithBooks.ts";

/**
 * Holds three forms of one verb, "ging", "Gehen" and "gingen", and a French quotation whose words
 * stand close to guillemets, curly quotes and an apostrophe.
 */
const TEXT = `Kapitel 1

Der alte Fischer ging früh zum Wasser. «Il a dit “l’eau”, non ?» — Gehen wir? Sie gingen.`;

const wordOf = ({ page }: Program, word: string) => page.locator(`.reader-content [data-word="${word}"]`);
const marked = ({ page }: Program) => page.locator('.reader-content [data-kind="marked"]').evaluateAll(wordsOf);
const coloured = ({ page }: Program) => page.locator(".reader-content [data-pos]").evaluateAll(wordsOf);
/**
 * Runs inside the page, where evaluateAll sends it as source text, so it must not use anything
 * from outside its own body.
 */
const wordsOf = (all: Element[]) => all.map((word) => word.getAttribute("data-word"));

test("offline, a model of this computer explains a word once, and it stays marked in all its forms", async () => {
  const server = await startModelServer();
  const { program, addLocalBook, backend } = await startWithBooks();
  const customEndpoint = server.openAiEndpoint;
  await storeModelSettings(program, { provider: "local", apiKeys: {}, model: "test-model", customEndpoint });
  // The base form counts as well as the list of forms: "Gehen" is in the text but not among the
  // forms below, and is marked because of "gehen", whatever its capital.
  server.answer('Word: "ging"', '{"word": "ging", "base": "gehen", "pos": "verb", "meaning": "to go"}');
  server.answer("Conjugate", '{"tenses": ["Präsens"], "conjugation": [["gehe", "gehst"]]}');
  server.answer("Morphology", '{"forms": ["gehe", "ging", "gingen"]}');
  const bookId = addLocalBook("Fischer", TEXT, {}, "de");
  // From here on the backend refuses, before the first word is tapped. The model server is a
  // separate one and still answers.
  await backend.control!.setOutage("refuse");

  await openBook(program, bookId);
  await wordOf(program, "ging").click();
  // Pressed twice in quick succession, the button must leave the word marked instead of taking the
  // mark back.
  await program.page.getByTestId("mark-vocab-btn").dblclick({ delay: 60 });
  await expect.poll(() => marked(program)).toEqual(["ging", "Gehen", "gingen"]);
  await wordOf(program, "früh").click({ clickCount: 3 });
  const selected = await program.page.evaluate(() => getSelection()?.toString());
  // The dot matches no line break, so the selection has to run through the paragraph without one,
  // past all the marks and quotes.
  expect(selected).toMatch(/alte Fischer ging früh .* Sie gingen/);

  await program.restart();
  await openBook(program, bookId);
  await expect.poll(() => marked(program)).toEqual(["ging", "Gehen", "gingen"]);
  await wordOf(program, "ging").click();
  await program.page.getByTestId("word-card-conjugation-body").waitFor();
  expect(await program.page.locator(".word-card-gloss").textContent()).toBe("to go");
  const prompts = server.requests.map(({ body }) => String(body.messages?.at(-1)?.content));
  // The word was tapped before and after the restart, but asked for once: the second card came
  // from what was stored.
  expect(prompts.filter((prompt) => prompt.includes('Word: "ging"'))).toHaveLength(1);

  // Words can be tapped whatever stands around them.
  server.answer(/Word: "(Il|l’eau|non|Wasser)"/, (prompt) =>
    JSON.stringify({ pos: "other", meaning: /Word: "(.+)"/.exec(prompt)?.[1] }),
  );
  // First the word as the page's attribute has it, then as the prompt carries it. The model's
  // answer repeats the latter as the meaning, so the gloss tells which word was asked about. For
  // "l'eau" the two differ in the apostrophe.
  for (const [word, meaning] of [
    ["Il", "Il"],
    ["l'eau", "l’eau"],
    ["non", "non"],
    ["Wasser", "Wasser"],
  ] as const) {
    await program.page.keyboard.press("Escape");
    await wordOf(program, word).click();
    await expect.poll(() => program.page.locator(".word-card-gloss").textContent()).toBe(meaning);
  }
  // A tap between two lines means the word above.
  await program.page.keyboard.press("Escape");
  // The click goes 3 pixels below the lower edge of "non", outside its box, and still has to open
  // that word's card.
  const { x, y, height } = (await wordOf(program, "non").boundingBox())!;
  await program.page.mouse.click(x + 5, y + height + 3);
  await expect.poll(() => program.page.locator(".word-card-gloss").textContent()).toBe("non");
  await server.close();
  await backend.close();
});

test("a sentence is taken apart and coloured, and one Escape gives the page back", async () => {
  const server = await startModelServer();
  const { program, addLocalBook, backend } = await startWithBooks();
  const { page } = program;
  await connectModels(program, server);
  // A lookup is answered two seconds late, so one that a click sets off can still be open while
  // the sentence is worked on.
  server.answer("Word:", { text: "{}", headersAfterMs: 2000 });
  const words = [
    { word: "Sie", pos: "pronoun" },
    { word: "gingen", pos: "verb" },
  ];
  server.answer("Analyze these", JSON.stringify([{ originalText: "Sie gingen.", translation: "They went.", words }]));
  server.answer("Tokenize", JSON.stringify({ tokens: words }));
  await openBook(program, addLocalBook("Fischer", TEXT, {}, "de"));

  await wordOf(program, "gingen").dblclick();
  await program.click("color-pos-btn");
  await expect.poll(() => coloured(program)).toEqual(["Sie", "gingen"]);
  await wordOf(program, "gingen").dblclick();
  await program.click("analyze-btn");
  await expect.poll(() => page.getByTestId("analysis-translation").textContent()).toBe("They went.");
  await page.keyboard.press("Escape");
  await page.getByTestId("sentence-analysis").waitFor({ state: "detached" });
  // Read once, without polling: when the analysis has gone, the colours must have gone with it,
  // after a single Escape.
  expect(await coloured(program)).toEqual([]);
  await server.close();
  await backend.close();
});

test("however many words of a page are marked, it turns at the first press", async () => {
  const { program, addLocalBook, backend } = await startWithBooks();
  await program.page.setViewportSize({ width: 1280, height: 720 });
  // Twenty-six words, "worta" to "wortz", at the head of the text; the repeated sentence behind
  // them fills further pages.
  const words = Array.from("abcdefghijklmnopqrstuvwxyz", (letter) => `wort${letter}`);
  const bookId = addLocalBook("Wörter", `${words.join(" ")}. ${"Noch ein Satz. ".repeat(300)}`, {}, "de");
  addWords(program, bookId, Object.fromEntries(words.map((word) => [word, "2030-01-01T00:00:00.000Z"])));
  await openBook(program, bookId);
  // The page is turned only after all 26 marks are there, as they are the load under test.
  await expect.poll(() => marked(program)).toHaveLength(words.length);
  await turnPage(program);
  // One press leads from page 1 to 2; had it been lost, the number would still be 1.
  expect(await pageNumber(program)).toBe(2);
  await backend.close();
});
