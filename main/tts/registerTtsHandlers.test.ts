/*
 * Calls the registered speech handlers as a page would, against a local voice server and real
 * files in a temporary profile. The mocked `handleChannel` collects the handlers in a map, `ask`
 * calls one with the current fake page as its sender, and that page records the events it is sent.
 * The tests share the media folder, so their order matters: the first two delete it when they are
 * done, and later ones build on the installed voice, which `haveVoice` brings back where it is
 * missing.
 */
import { execFileSync } from "node:child_process";
import { EventEmitter } from "node:events";
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import type { WebContents } from "electron";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { RequestArgs, RequestChannel, RequestResult } from "#bridge/channels.ts";
import { startVoiceServer, type Trouble, type VoiceServer } from "#e2e/voice-server/startVoiceServer.ts";
import { registerTtsHandlers } from "./registerTtsHandlers.ts";

const ROOT = join(import.meta.dirname, "..", "..");
const VOICE = "de_DE-anna-medium";

const profile = mkdtempSync(join(tmpdir(), "corvane-speech-"));
const media = join(profile, "media");
const voiceFolder = join(media, "tts-voices", VOICE);
/**
 * `vi.mock` calls are moved above the imports, so the map is hoisted as well and exists before a
 * mocked module can need it.
 */
const handlers = vi.hoisted(() => new Map<string, (event: object, ...args: unknown[]) => unknown>());
// `profile` is read when `getPath` is called, not when the mock is set up, so the constant has its
// value by then.
vi.mock("electron", () => ({ app: { isPackaged: false, getPath: () => profile } }));
vi.mock("../log/mainLogger.ts", () => ({ mainLogger: { warn() {} } }));
vi.mock("../ipc/handleChannel.ts", () => ({
  handleChannel: (channel: string, handler: () => unknown) => handlers.set(channel, handler),
}));
// The other exports stay real. Just the script's path changes, so that speech is made by the
// TypeScript source beside this test.
vi.mock("../programFiles.ts", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  SYNTHESIS_SCRIPT: `${import.meta.dirname}/engine/tts-synth-uproc.ts`,
}));

let server: VoiceServer;
let page: ReturnType<typeof openPage>;

beforeAll(async () => {
  // The data is unpacked once and then found by later runs.
  if (!existsSync(join(ROOT, "resources", "espeak-ng-data"))) {
    execFileSync(process.execPath, [join(ROOT, "scripts", "lib", "unpackEspeakData.mjs")]);
  }
  server = await startVoiceServer();
  for (const [name, value] of Object.entries(server.env)) vi.stubEnv(name, value);
  registerTtsHandlers();
});
// A new page and an emptied server log keep one test's events, troubles and requests out of the
// next one's expectations.
beforeEach(() => {
  page = openPage();
  server.trouble.clear();
  server.requests.length = 0;
});
afterAll(async () => {
  await server.close();
  rmSync(profile, { recursive: true });
});

test("at the start what has no row is removed, until something is made", async () => {
  // The folder names used here have no dot, so the filter leaves the files.
  const files = () => readdirSync(media, { recursive: true, encoding: "utf8" }).filter((name) => name.includes("."));
  const known = { bookId: "b", voiceId: "tugão", contentHash: "h" };
  // Some systems store an accent as a character of its own.
  const kept = [`audiobooks/b/${"tugão".normalize("NFD")}/h/ch-0.wav`, "covers/b.jpg", "tts-voices/tugão/tugão.onnx"];
  // Each name goes for its own reason: a partial file in a known audiobook, an outdated content
  // hash, an unknown book, an unfinished download, an unknown voice, and `tug`, which is merely
  // the beginning of a known name and must not pass for its parent folder.
  const left = [
    "audiobooks/b/tugão/h/ch-1.wav.part",
    "audiobooks/b/tugão/older/ch-0.wav",
    "audiobooks/c/tugão/h/ch-0.wav",
    "tts-downloads/anna/anna.onnx.part",
    "tts-voices/anna/anna.onnx",
    "tts-voices/tug/tug.onnx",
  ];
  const write = (name: string) => {
    mkdirSync(join(media, dirname(name)), { recursive: true });
    writeFileSync(join(media, name), "");
  };
  [...kept, ...left].forEach(write);
  await ask("tts:removeLeftovers", ["tugão"], [known]);
  // `kept` is written in sorted order, since a folder's names may come in another one.
  expect(files().sort()).toEqual(kept);
  // Folders of unknown books and voices have to go too, not just the files in them.
  expect(["audiobooks", "tts-voices"].map((name) => readdirSync(join(media, name)))).toEqual([["b"], ["tugão"]]);

  // An installation sets `hasMadeFiles`, so the next request removes nothing, although its empty
  // lists would make everything unknown. The two additional files are the model and `tokens.txt`.
  await ask("tts:installVoice", VOICE);
  await ask("tts:removeLeftovers", [], []);
  expect(files()).toHaveLength(kept.length + 2);
  rmSync(media, { recursive: true });
});

test("the audio of a book that gets another id at the start is kept", async () => {
  // Fresh modules start with `hasMadeFiles` unset, as after a restart. The new handlers replace
  // the old ones in the map, so the tests below use them as well.
  vi.resetModules();
  (await import("./registerTtsHandlers.ts")).registerTtsHandlers();
  const audio = (bookId: string) => join(media, "audiobooks", bookId, VOICE, "h", "ch-0.wav");
  mkdirSync(dirname(audio("local_b")), { recursive: true });
  writeFileSync(audio("local_b"), "");
  // Not awaited, so that the renaming is asked for while the cleaning runs. If it didn't wait, the
  // folder could get the name `b`, which no row knows, and be deleted.
  const cleaning = ask("tts:removeLeftovers", [], [{ bookId: "local_b", voiceId: VOICE, contentHash: "h" }]);
  await ask("tts:renameBook", "local_b", "b");
  await cleaning;
  expect(existsSync(audio("b"))).toBe(true);
  rmSync(media, { recursive: true });
});

function openPage() {
  const events: [channel: string, payload: Record<string, unknown>][] = [];
  const webContents = new EventEmitter() as WebContents;
  webContents.send = (channel, payload) => events.push([channel, payload]);
  const happens = (channel: string) => expect.poll(() => events.map(([sent]) => sent)).toContain(channel);
  // `did-navigate` is the event on which a running bake is cancelled, so emitting it stands for a
  // reload.
  return { events, webContents, happens, reload: () => webContents.emit("did-navigate") };
}

async function ask<Channel extends RequestChannel>(channel: Channel, ...args: RequestArgs<Channel>) {
  // Because `ask` is async, a handler that throws at once, as with a refused id, also ends in a
  // rejected promise that the tests can expect.
  return (await handlers.get(channel)!({ sender: page.webContents }, ...args)) as RequestResult<Channel>;
}

async function haveVoice(): Promise<void> {
  if (!existsSync(voiceFolder)) await ask("tts:installVoice", VOICE);
}

/** Chapters of some paragraphs, each with one sentence. */
function chapters(count: number, paragraphs = 1) {
  // `chapters(2, 3)` gives six sentences: `s0` to `s2` belong to `ch-0`, `s3` to `s5` to `ch-1`.
  // Each has a paragraph of its own, and the offsets are where its three words begin in the text.
  return Array.from({ length: count * paragraphs }, (_, index) => ({
    id: `s${index}`,
    text: "Es regnet heute.",
    chapterId: `ch-${Math.floor(index / paragraphs)}`,
    chapterTitle: "",
    paragraphId: `p${index}`,
    words: ["Es", "regnet", "heute"],
    wordRawOffsets: [0, 3, 10],
  }));
}

test("a voice is found, installed and heard", async () => {
  // The spy lets the real timeout through and just notes the limit that the catalog request sets.
  const patience = vi.spyOn(AbortSignal, "timeout");
  const catalog = await ask("tts:listCatalog");
  expect(patience).toHaveBeenCalledWith(30_000);
  // The voice with nine speakers is left out, since only the first one could be used.
  expect(catalog.map(({ id }) => id)).toEqual([VOICE, "de_DE-emil-low", "en_US-ben-medium", "ja_JP-yuki-medium"]);
  const size = catalog[0]!.files[0]!.size;

  // A program that is killed during a download leaves such a folder.
  const left = join(media, "tts-downloads", VOICE);
  mkdirSync(left, { recursive: true });
  writeFileSync(join(left, "another.onnx"), "");
  // Node lists a `ProcessWrap` for each child process that is still alive. Comparing the counts
  // shows whether the installation left one running.
  const processes = () => process.getActiveResourcesInfo().filter((kind) => kind === "ProcessWrap").length;
  const before = processes();

  // Two requests for the same voice lead to one installation.
  const answers = await Promise.all([ask("tts:installVoice", VOICE), ask("tts:installVoice", VOICE)]);
  const installed = { id: VOICE, name: "anna", lang: "de_DE", langName: "Deutsch", quality: "medium", bytes: size };
  expect(answers).toEqual([installed, installed]);
  expect(server.requests.filter((path) => path.endsWith(".onnx"))).toHaveLength(1);
  // The last event has to reach the full size, and none may go beyond it, even with two requests
  // at once.
  expect(page.events.at(-1)).toEqual(["tts:installProgress", { voiceId: VOICE, done: size, total: size }]);
  expect(page.events.filter(([, { done }]) => Number(done) > size)).toEqual([]);
  // Polled, since a child process may end a little later than the answer comes.
  await expect.poll(processes).toBeLessThanOrEqual(before);
  expect([readdirSync(voiceFolder), readdirSync(join(media, "tts-downloads"))]).toEqual([
    [`${VOICE}.onnx`, "tokens.txt"],
    [],
  ]);

  // In the 44-byte header, byte 24 holds the sample rate and byte 40 the length of the sound data.
  const wav = Buffer.from(await ask("tts:previewVoice", VOICE, "Guten Tag."));
  expect([wav.toString("latin1", 0, 4), wav.readUInt32LE(40), wav.readUInt32LE(24)]).toEqual([
    "RIFF",
    wav.length - 44,
    22050,
  ]);
  // The sound is longer than a second, and not silent.
  expect(wav.length).toBeGreaterThan(22050);
  // Silence would consist of one byte value; speech spreads over many of the 256.
  expect(new Set(wav.subarray(44)).size).toBeGreaterThan(100);

  // A second installation takes the place of the first.
  await ask("tts:installVoice", VOICE);
  const english = "en_US-ben-medium";
  // Emptied so that the next expectation sees the progress of the English voice alone.
  page.events.length = 0;
  await ask("tts:installVoice", english);
  // The catalog doesn't tell the size of this voice, so no progress can be shown.
  expect(new Set(page.events.map(([, { done, total }]) => `${done}/${total}`))).toEqual(new Set(["0/1", "1/1"]));
  expect(wav.equals(await ask("tts:previewVoice", english, "Guten Tag."))).toBe(false);
  // The same text gives the same bytes again, so the reinstalled voice works and wasn't mixed up
  // with the English one.
  expect(wav.equals(await ask("tts:previewVoice", VOICE, "Guten Tag."))).toBe(true);
  // A later test expects `VOICE` to be the one folder among the voices.
  await ask("tts:removeVoice", english);
});

// Each row has the end of a requested path, what goes wrong there, and a part of the expected
// message. Together they cover the catalog, a missing file, a broken connection and a wrong
// checksum.
test.each<[string, Trouble, string]>([
  ["voices.json", 500, "catalog fetch failed: 500"],
  ["tokens.txt", 404, "tokens.txt (404)"],
  [".onnx", "cut", "download interrupted"],
  [".onnx", "damaged", "the voice's files are damaged"],
])("a server's %s with trouble %s leaves the installed voice as it was", async (file, trouble, message) => {
  await haveVoice();
  server.trouble.set(file, trouble);
  await expect(ask("tts:installVoice", VOICE)).rejects.toThrow(message);
  // The installed voice must still speak after its replacement failed, and the download folder
  // must be empty again.
  expect((await ask("tts:previewVoice", VOICE, "Guten Tag.")).length).toBeGreaterThan(22050);
  expect(readdirSync(join(media, "tts-downloads"))).toEqual([]);

  // The trouble is still set, so a voice that wasn't there before fails the same way and must not
  // leave a folder.
  await expect(ask("tts:installVoice", "en_US-ben-medium")).rejects.toThrow(message);
  expect(readdirSync(join(media, "tts-voices"))).toEqual([VOICE]);
});

test("a bake tells its page of each chapter, and passes over paragraphs without anything to say", async () => {
  await haveVoice();
  const [first, second, third] = chapters(3);
  const dots = { ...second!, text: "…", words: [], wordRawOffsets: [] };
  const stars = { ...third!, text: "* * *", words: [], wordRawOffsets: [] };
  const result = await ask("tts:prebake", "book", VOICE, "hash", [first!, dots, stars]);
  const ready = page.events.filter(([channel]) => channel === "tts:chapterReady").map(([, payload]) => payload);
  const of = { bookId: "book", voiceId: VOICE, contentHash: "hash" };
  // Without speech, a chapter consists of the gap after its one paragraph: 0.45 seconds, or 450
  // ms.
  expect(ready).toMatchObject([
    { ...of, chapterId: "ch-0" },
    { ...of, chapterId: "ch-1", durationMs: 450 },
    { ...of, chapterId: "ch-2", durationMs: 450 },
  ]);
  expect(result.chapterCount).toBe(3);
  await ask("tts:renameBook", "book", "local_book");
  // By now nothing is left under the old id, and renaming again must pass without an error.
  await ask("tts:renameBook", "book", "local_book");
  // Zero bytes under the old id and the full count under the new one show that the whole audiobook
  // moved.
  expect(await ask("tts:deleteAudiobook", "book", VOICE, "hash")).toBe(0);
  expect(await ask("tts:deleteAudiobook", "local_book", VOICE, "hash")).toBe(result.bytes);
});

test.each(["cancel", "reload", "delete the audio", "remove the voice", "rename the book", "bake again"])(
  "%s ends a bake for good",
  async (how) => {
    await haveVoice();
    // 2000 paragraphs in one chapter keep the bake busy long enough to be interrupted.
    const bake = ask("tts:prebake", "book", VOICE, "hash", chapters(1, 2000));
    // The expectation is attached before anything ends the bake, so that its rejection never goes
    // unhandled.
    const ending = expect(bake).rejects.toThrow("prebake cancelled");
    // The first progress event proves that the bake is at work and not still waiting to start.
    await page.happens("tts:prebakeProgress");
    if (how === "cancel") await ask("tts:cancelPrebake", "book", VOICE, "hash");
    if (how === "reload") page.reload();
    if (how === "delete the audio") await ask("tts:deleteAudiobook", "book", VOICE, "hash");
    if (how === "remove the voice") await ask("tts:removeVoice", VOICE);
    if (how === "rename the book") await ask("tts:renameBook", "book", "renamed");
    if (how === "bake again") {
      // The second bake has the same key, so it ends the first one and then completes itself.
      expect(await ask("tts:prebake", "book", VOICE, "hash", chapters(1))).toMatchObject({ chapterCount: 1 });
    }
    await ending;
    expect(existsSync(voiceFolder)).toBe(how !== "remove the voice");
    // The cancelled bake must not write its folder again after the deletion.
    if (how === "delete the audio") expect(existsSync(join(media, "audiobooks", "book", VOICE, "hash"))).toBe(false);
  },
);

test("a voice that is removed while it is on its way doesn't arrive", async () => {
  // Removed first, so that a folder found at the end could come from this installation alone.
  await ask("tts:removeVoice", VOICE);
  const installed = ask("tts:installVoice", VOICE);
  // The removal waits for the running installation and deletes afterwards, so both requests
  // succeed and no folder remains.
  await ask("tts:removeVoice", VOICE);
  await installed;
  expect(existsSync(voiceFolder)).toBe(false);
});

test("a voice that was removed speaks no more, and can be removed again", async () => {
  await haveVoice();
  await ask("tts:previewVoice", VOICE, "Guten Tag.");
  await ask("tts:removeVoice", VOICE);
  await ask("tts:removeVoice", VOICE);
  await expect(ask("tts:previewVoice", VOICE, "Guten Tag.")).rejects.toThrow("ENOENT");
  await expect(ask("tts:installVoice", "xx_XX-nobody-low")).rejects.toThrow("unknown voice: xx_XX-nobody-low");
});

test.each(["", ".", "..", "a/b", "..\\b"])("an id like %j touches no file and sends no request", async (id) => {
  const before = readdirSync(media, { recursive: true });
  // Functions, not promises, so that each request starts after the one before it was refused.
  const requests = [
    () => ask("tts:installVoice", id),
    () => ask("tts:removeVoice", id),
    () => ask("tts:previewVoice", id, "a"),
    () => ask("tts:prebake", id, VOICE, "hash", chapters(1)),
    () => ask("tts:prebake", "book", VOICE, "hash", [{ ...chapters(1)[0]!, chapterId: id }]),
    () => ask("tts:cancelPrebake", "book", id, "hash"),
    () => ask("tts:deleteAudiobook", "book", VOICE, id),
    () => ask("tts:renameBook", "book", id),
  ];
  for (const request of requests) await expect(request()).rejects.toThrow("not a plain file name");
  // Ids have to be checked before any folder is made or the catalog is fetched, so neither the
  // disk nor the server's log may change.
  expect([readdirSync(media, { recursive: true }), server.requests]).toEqual([before, []]);
});
