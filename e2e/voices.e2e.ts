/*
 * Installs voices from a local voice server, has books spoken with them and removes them again,
 * while the tests make the server's files fail. One server and one program serve all the tests, so
 * what is installed carries over and their order counts: the first leaves no voice behind, the
 * second installs EMIL, the third damages and mends it, and the last expects it next to ANNA.
 * Results are checked on the page, in the profile's folders and in its database.
 */
import { existsSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeAll, expect, test } from "vitest";
import type { CorvaneBridge } from "#bridge/CorvaneBridge.ts";
import { startWithBooks } from "./startWithBooks.ts";
import { story } from "./story.ts";
import { startVoiceServer, type VoiceServer } from "./voice-server/startVoiceServer.ts";

const ANNA = "de_DE-anna-medium";
const EMIL = "de_DE-emil-low";

let server: VoiceServer;
let shelf: Awaited<ReturnType<typeof startWithBooks>>;
beforeAll(async () => {
  server = await startVoiceServer();
  shelf = await startWithBooks(server.env);
});

/**
 * Functions, because `shelf` is set only in beforeAll; read while the file loads, it would be
 * undefined.
 */
const voiceCard = (id: string) => shelf.program.page.getByTestId(`voice-card-${id}`);
const bookCard = (id: string) => shelf.program.page.locator(`[data-book-id="${id}"]`);
/**
 * The table's name is written into the statement, since SQL takes no parameter in its place.
 */
const rows = (table: string) => shelf.program.database().prepare(`SELECT * FROM ${table}`).all();

const voicesFolder = () => join(shelf.program.profile, "media", "tts-voices");

/**
 * A book for which nothing was spoken yet may have no folder, and readdirSync would throw on it.
 * The search goes into subfolders.
 */
function wavFiles(bookId: string): string[] {
  const folder = join(shelf.program.profile, "media", "audiobooks", bookId);
  return existsSync(folder)
    ? readdirSync(folder, { recursive: true, encoding: "utf8" }).filter((name) => name.endsWith(".wav"))
    : [];
}

async function openSpeaker(bookId: string): Promise<void> {
  await shelf.program.load("/");
  await bookCard(bookId).getByTestId("book-speaker").click();
}

test("a voice is installed, and a book spoken from its card; the voice goes with what it speaks", async () => {
  const { program } = shelf;
  const { page } = program;
  const short = shelf.addLocalBook("Short", story("Ida", 60), {}, "de");
  const long = shelf.addLocalBook("Long", story("Otto", 4000), {}, "de");

  await openSpeaker(short);
  await program.click("speaker-voices");
  await voiceCard(ANNA).getByTestId("voice-install").click();
  await voiceCard(ANNA).getByTestId("voice-default").click();
  await voiceCard(ANNA).locator('[data-testid="voice-default"][aria-pressed="true"]').waitFor();

  // Matches the model by the end of its path, but not "tokens.txt". The server promises the full
  // length, sends half and breaks the connection; this goes on until the map is cleared.
  server.trouble.set(".onnx", "cut");
  await voiceCard(EMIL).getByTestId("voice-install").click();
  await expect.poll(() => page.getByTestId("voices-error").textContent()).toContain("Download failed: ");
  server.trouble.clear();
  // The busy state may be short, so the watch for it starts together with the click.
  await Promise.all([
    program.glimpse(`[data-testid="voice-card-${ANNA}"] [aria-busy]`),
    voiceCard(ANNA).getByTestId("voice-preview").click(),
  ]);
  await voiceCard(ANNA).locator('[data-testid="voice-preview"]:not([aria-busy])').waitFor();
  expect(await page.getByTestId("voices-error").count()).toBe(0);

  await openSpeaker(short);
  await program.click("speaker-generate");
  await bookCard(short).locator('[data-testid="audiobook-badge"][data-state="ready"]').waitFor();
  await bookCard(long).getByTestId("book-speaker").click();
  await program.click("speaker-generate");
  // Two files are enough. The long book is not waited for, so that the voice can be removed while
  // the book is still being spoken.
  await expect.poll(() => wavFiles(long).length).toBeGreaterThan(1);

  await page.locator('[data-instance="nav-voices"]').click();
  // Counted from zero: the second card is there, so both books are listed before the voice goes.
  await page.getByTestId("audiobook-card").nth(1).waitFor();
  await voiceCard(ANNA).getByTestId("voice-remove").click();
  await voiceCard(ANNA).getByTestId("voice-remove-confirm").click();
  await voiceCard(ANNA).getByTestId("voice-install").waitFor();
  await page.getByTestId("audiobook-card").first().waitFor({ state: "detached" });
  // Files and rows in one list, which is empty only if neither book has a WAV file left and all
  // three tables are empty.
  const left = () => [wavFiles(short), wavFiles(long), rows("tts_audio"), rows("tts_audiobooks"), rows("tts_voices")];
  await expect.poll(() => left().flat()).toEqual([]);
});

test("without the catalog the installed voices are still there", async () => {
  const { program } = shelf;
  await program.load("/voices");
  // The test before left no voice, so one is installed while the catalog can still be read.
  await voiceCard(EMIL).getByTestId("voice-install").click();
  await voiceCard(EMIL).getByTestId("voice-remove").waitFor();
  server.trouble.set("voices.json", 500);
  await program.load("/voices");
  await program.page.getByTestId("error-banner").waitFor();
  // Just EMIL can be removed; it is shown without the catalog because it is installed.
  expect(await program.page.getByTestId("voice-remove").count()).toBe(1);
  server.trouble.clear();
  await program.page.getByTestId("error-banner").getByRole("button").click();
  // ANNA is not installed, so her card comes back only with the catalog.
  await voiceCard(ANNA).getByTestId("voice-install").waitFor();
});

test("a voice whose files are damaged is named as the cause, and installed again it speaks", async () => {
  const { program } = shelf;
  const book = shelf.addLocalBook("Hoarse", story("Uwe", 60), {}, "de");
  // Overwrites the model alone. The voice's row stays, so the program still takes it for installed
  // and finds out when it is to speak.
  writeFileSync(join(voicesFolder(), EMIL, `${EMIL}.onnx`), "no voice");
  await openSpeaker(book);
  await program.click("speaker-generate");
  await expect.poll(() => program.page.getByTestId("speaker-popover").textContent()).toContain("Install it again");
  await program.click("speaker-voices");
  await voiceCard(EMIL).getByTestId("voice-install").click();
  await voiceCard(EMIL).getByTestId("voice-default").waitFor();
  await program.goTo("/");
  await bookCard(book).getByTestId("book-speaker").click();
  // The first attempt failed, so the book's card offers to try again.
  await program.click("speaker-retry");
  await bookCard(book).locator('[data-testid="audiobook-badge"][data-state="ready"]').waitFor();
});

test("a program that is killed before a new voice has its row leaves no files of it", async () => {
  const { program } = shelf;
  await program.restart();
  // Calls the bridge directly instead of the page's button. The evaluation waits for the promise,
  // so the files are in place when it returns.
  await program.page.evaluate(
    (id) => (globalThis as unknown as { corvane: CorvaneBridge }).corvane.tts.installVoice(id),
    ANNA,
  );
  expect(readdirSync(voicesFolder()).sort()).toEqual([ANNA, EMIL]);
  await program.kill();
  await program.start();
  // EMIL has his row from the earlier tests and stays; the folder without one is cleared away
  // after the start.
  await expect.poll(() => readdirSync(voicesFolder())).toEqual([EMIL]);
});
