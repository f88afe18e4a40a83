/*
 * Checks that a book read aloud and the page on the screen stay together. One signed-in program,
 * started on a voice server of its own, serves all the tests, and each test adds its own book and
 * has it spoken before it scrubs, pauses or turns pages. What is heard and lit is read from the
 * page, while the state of a bake is read past the program, from its database and its audio files.
 * Tests that restart the program leave it running for the next one.
 */
import { spawnSync } from "node:child_process";
import { existsSync, readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { beforeAll, expect, test } from "vitest";
import {
  enlargeText,
  goToPage,
  openBook,
  pageCount,
  pageNumber,
  shownText,
  storedPlace,
  turnPage,
} from "./app/reader.ts";
import {
  generateAudiobook,
  heard,
  hurryToNextPage,
  installVoice,
  openPlayer,
  pressPlay,
  scrubTo,
  speakAtRate,
  waitForSound,
} from "./app/speech.ts";
import { startWithBooks } from "./startWithBooks.ts";
import { story } from "./story.ts";
import { startVoiceServer } from "./voice-server/startVoiceServer.ts";

const ANNA = "de_DE-anna-medium";
const EMIL = "de_DE-emil-low";

let shelf: Awaited<ReturnType<typeof startWithBooks>>;
// The voice server has to run first, because its settings go into the environment with which the
// program is started.
beforeAll(async () => {
  const { env } = await startVoiceServer();
  shelf = await startWithBooks(env);
  for (const voice of [ANNA, EMIL, "ja_JP-yuki-medium"]) await installVoice(shelf.program, voice);
});

/**
 * Expects a voice that is playing, and leaves it playing. The first press pauses, so that the
 * spoken word and the lit one can be compared while neither moves on; the second press resumes.
 * Exactly one word must be lit, with the same text and the same place in the book as the cue,
 * because a text alone such as "number" occurs in every sentence.
 */
async function expectSpokenWordLit(): Promise<void> {
  const { program } = shelf;
  await waitForSound(program);
  await pressPlay(program);
  await expect
    .poll(async () => {
      const { lit, cue } = await heard(program);
      return lit.length === 1 && lit[0]?.text === cue?.text && lit[0]?.rawStart === cue?.rawStart;
    })
    .toBe(true);
  await pressPlay(program);
}

test("the lit word is the spoken one: after scrubbing, over a turned page, in another voice, in larger text", async () => {
  const { program } = shelf;
  const book = shelf.addLocalBook("spoken", story("Ida", 120), { pageTurn: { l: "flip", m: "flip", s: "flip" } }, "de");
  await openBook(program, book);
  await pageCount(program);
  await generateAudiobook(program);
  await expect.poll(() => audiobook(book)?.status).toBe("ready");

  await scrubTo(program, 0.5);
  await expectSpokenWordLit();
  expect(await pageNumber(program)).toBeGreaterThan(1);

  // Taken afresh, since the comparison has to start from the page to which the scrubbing led.
  const before = await pageNumber(program);
  await hurryToNextPage(program);
  await expectSpokenWordLit();
  expect(await pageNumber(program)).toBeGreaterThan(before);

  await program.click("dock-voice");
  await program.click(`dock-voice-${EMIL}`);
  // An audiobook belongs to a book and a voice, so the second voice needs a bake of its own. On
  // the way back to ANNA nothing is generated, as that row is ready already.
  await program.click("reader-notice-generate");
  await expect.poll(() => audiobook(book, EMIL)?.status).toBe("ready");
  await expectSpokenWordLit();
  await program.click("dock-voice");
  await program.click(`dock-voice-${ANNA}`);
  await expectSpokenWordLit();

  await enlargeText(program, 6);
  await pageCount(program);
  await expectSpokenWordLit();
});

test("a page that is turned to while the book is read aloud stays; one press leads back to the voice", async () => {
  const { program } = shelf;
  const { page } = program;
  // Only the headings go, and the blank line before each stays: "\n\nChapter 2\n\nEva" becomes
  // "\n\nEva". The numbers of the sentences remain, so the search for 239 still finds the last but
  // one of 240.
  const withoutChapters = story("Eva", 240).replace(/Chapter \d+\n\n/g, "");
  await openBook(program, shelf.addLocalBook("led", withoutChapters, {}, "de"));
  await openPlayer(program);
  await pageCount(program);
  await generateAudiobook(program);
  // At this rate the voice stays on its page during all the turns below, which compare with
  // voicePage again and again.
  await speakAtRate(program, 0.1);
  const voicePage = await pageNumber(program);
  const follow = (state: boolean) => page.locator(`.corvane-dock-follow[data-on="${state}"]`);
  // Each way of turning starts on the voice's page with following switched on, because the round
  // before ended by pressing the button and waiting for that state.
  for (const turn of [
    () => turnPage(program),
    () => goToPage(program, voicePage + 3),
    async () => {
      await page.keyboard.press("Control+f");
      await page.getByTestId("search-input").fill("number 239");
      await page.getByTestId("search-result-item").first().click();
    },
  ]) {
    await turn();
    await follow(false).waitFor();
    const turnedTo = await pageNumber(program);
    expect(turnedTo).toBeGreaterThan(voicePage);
    await follow(false).click();
    await expect.poll(() => pageNumber(program)).toBe(voicePage);
    await follow(true).waitFor();
  }
  await enlargeText(program, 3);
  await pageCount(program);
  // While the page follows the voice, a new layout must not switch the following off: the count of
  // 1 is the button in its "on" state.
  expect([await pageNumber(program), await follow(true).count()]).toEqual([voicePage, 1]);

  // The page of a stopped voice is also turned to when it speaks again, over a new layout.
  await goToPage(program, voicePage + 3);
  // This press pauses the voice, and the one after dock-next lets it speak again.
  await pressPlay(program);
  await enlargeText(program, 2);
  await pageCount(program);
  expect(await pageNumber(program)).toBeGreaterThan(voicePage);
  await follow(false).click();
  await expect.poll(() => pageNumber(program)).toBe(voicePage);

  // The part's page begins with the end of the part before.
  await program.click("dock-next");
  await pressPlay(program);
  await waitForSound(program);
  expect(await page.locator("audio").getAttribute("src")).toMatch(/ch-1\.wav$/);
});

test("in Japanese nothing lights up, but the pages turn", async () => {
  const { program } = shelf;
  const text = "吾輩は猫である。名前はまだ無い。どこで生れたかとんと見当がつかぬ。\n\n".repeat(60);
  await openBook(program, shelf.addLocalBook("japanese", text, {}, "ja"));
  await pageCount(program);
  await generateAudiobook(program);
  await scrubTo(program, 0.7);
  // Waiting for the later page first shows that the scrubbing has taken effect; otherwise an empty
  // list could just mean that nothing had happened yet.
  await expect.poll(() => pageNumber(program)).toBeGreaterThan(1);
  expect((await heard(program)).lit).toEqual([]);
});

test("a book opens where it was last heard, and is played from the top of that page", async () => {
  const { program } = shelf;
  const text = story("Otto", 120);
  const book = shelf.addLocalBook("kept", text, {}, "de");
  await openBook(program, book);
  await pageCount(program);
  await generateAudiobook(program);
  await expect.poll(() => audiobook(book)?.status).toBe("ready");
  await scrubTo(program, 0.6);
  await waitForSound(program);
  await pressPlay(program);
  const left = await shownText(program);
  // The place is stored some time after the pause, so it is polled until it lies within the text
  // of the page.
  await expect.poll(() => left.includes(storedPlace(program, book))).toBe(true);

  await program.restart();
  await program.load(`/read/${book}`);
  // Without the player the page has more room, so it begins elsewhere.
  await expect.poll(() => shownText(program)).toMatch(left);
  await pageCount(program);
  await openPlayer(program);
  await program.page.locator('[data-testid="dock-play"]:enabled').waitFor();
  // The voice speaks slowly, so that it doesn't come far before the pause.
  await speakAtRate(program, 0.1);
  await pressPlay(program);
  await waitForSound(program);
  await pressPlay(program);
  const { cue } = await heard(program);
  // Looks up the first nine characters of the page in the raw text. That gives the right place for
  // a page that begins with the heading "Chapter 2", which occurs once in 120 sentences; "Otto
  // went" would be found in chapter 1.
  const top = text.indexOf(left.slice(0, "Chapter 2".length));
  // Without a cue the difference is NaN, which fails the check. The first sentence under the
  // heading starts 11 characters after the top, well within the 40.
  expect((cue?.rawStart ?? Number.NaN) - top).toBeLessThan(40);
  expect(cue?.rawStart).toBeGreaterThanOrEqual(top);
});

test("a bake that lost its helper goes on with what is missing", async () => {
  const { program } = shelf;
  // The book is so long that it isn't all spoken before the helper is killed.
  const book = shelf.addLocalBook("cut off", story("Uwe", 12_000), {}, "de");
  await openBook(program, book);
  await pageCount(program);
  await openPlayer(program);
  await program.click("reader-notice-generate");
  await expect.poll(() => chapterFiles(book).length).toBeGreaterThan(2);
  await expect
    .poll(() => {
      // A helper that is killed between two chapters isn't missed, so it is killed until the log tells of it.
      killSpeechHelper();
      return program.log();
    })
    .toContain("tts synth process exited");
  await expect.poll(() => audiobook(book)?.status).toBe("partial");
  // Listed after the bake has been given up, for comparison with the files of the second bake.
  const before = chapterFiles(book);

  await program.restart();
  await program.load(`/read/${book}`);
  await goToPage(program, await pageCount(program));
  await openPlayer(program);
  await program.click("reader-notice-generate");
  await expect.poll(() => chapterFiles(book).length).toBeGreaterThan(before.length);
  // Each entry holds the time of writing, so a chapter that was baked a second time would differ
  // even under the same name.
  expect(chapterFiles(book).slice(0, before.length)).toEqual(before);
});

function killSpeechHelper(): void {
  // Limited to children of this program by -P, so helpers of other programs are spared. When no
  // helper is running pkill finds nothing, and the result is ignored because the caller polls.
  spawnSync("pkill", ["-KILL", "-P", `${shelf.program.pid}`, "-f", "tts-synth-uproc"]);
}

/**
 * Gives undefined as long as the bake has no row, which is why callers poll with `?.`.
 */
function audiobook(bookId: string, voiceId = ANNA): { status: string } | undefined {
  const rows = shelf.program.database().prepare("SELECT status FROM tts_audiobooks WHERE book_id = ? AND voice_id = ?");
  return rows.get(bookId, voiceId) as { status: string } | undefined;
}

/** The names of the baked chapters with the time at which each was written, in the order of the book. */
function chapterFiles(bookId: string): string[] {
  const folder = join(shelf.program.profile, "media", "audiobooks", bookId, ANNA);
  // Polling may begin before the first chapter has made the folder.
  if (!existsSync(folder)) return [];
  const files = readdirSync(folder, { recursive: true, encoding: "utf8" }).filter((name) => name.endsWith(".wav"));
  // Sorted by number, since by name ch-10.wav would come before ch-2.wav.
  return files
    .sort((a, b) => Number(/\d+(?=\.wav)/.exec(a)) - Number(/\d+(?=\.wav)/.exec(b)))
    .map((name) => `${name} ${statSync(join(folder, name)).mtimeMs}`);
}
