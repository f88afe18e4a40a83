// @vitest-environment happy-dom
import { act } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { CorvaneBridge, VoiceInstallProgress } from "#bridge/CorvaneBridge.ts";
import { getSqliteHost } from "#core/data/sqlite/SqliteHost.ts";
import { installMemoryDatabase, type MemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import { useAudiobookJobStore } from "#core/speech/generation/useAudiobookJobStore.ts";
import { keepPressesTogether } from "#design/interaction/keepPressesTogether.ts";
import { byTestId, click, doubleClick, settle } from "#design/testing/render.ts";
import { fetchCatalog } from "#main/tts/voices/voiceCatalog.ts";
import { catalogUrl } from "#main/tts/voices/voiceSources.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { VoiceLibrary } from "./VoiceLibrary.tsx";

const voiceOf = (id: string) => ({ id, name: id, lang: "de_DE", langName: "Deutsch", quality: "low" });
const installVoice = vi.fn(async (id: string) => ({ ...voiceOf(id), bytes: 1 }));
const deleteAudiobook = vi.fn(async () => {});
const removeVoice = vi.fn(async (_id: string) => {});
const listCatalog = vi.fn(async () => ["anna", "ben"].map((id) => ({ ...voiceOf(id), files: [{ size: 1 }] })));

const previewVoice = vi.fn(async () => new Uint8Array());
let onProgress: (event: VoiceInstallProgress) => void;
let memory: MemoryDatabase;

beforeEach(async () => {
  const onInstallProgress = (listener: typeof onProgress) => {
    onProgress = listener;
    return () => {};
  };
  const tts = { listCatalog, installVoice, removeVoice, previewVoice, onInstallProgress, deleteAudiobook };
  memory = installMemoryDatabase();
  Object.assign((globalThis as { corvane?: Partial<CorvaneBridge> }).corvane!, { tts });
  await getSqliteHost();
});
afterEach(() => memory.close());

const buttonOf = (voice: string, name: string) =>
  byTestId(`voice-card-${voice}`).querySelector<HTMLElement>(`[data-testid=voice-${name}]`)!;
const has = (testId: string) => document.querySelector(`[data-testid=${testId}]`) !== null;

test("a voice that didn't arrive says why until it is tried again, and the one that is chosen speaks alone", async () => {
  installVoice.mockRejectedValueOnce(new Error("download failed: the host is silent"));
  await showScreen(<VoiceLibrary tourTarget="" />);
  click(buttonOf("anna", "install"));
  await settle();
  expect(byTestId("voices-error").textContent).toMatch(/^(?!.*download failed: ).*the host is silent$/);
  for (const voice of ["anna", "ben"]) {
    click(buttonOf(voice, "install"));
    await settle();
  }
  expect(has("voices-error")).toBe(false);
  for (const voice of ["anna", "ben"]) {
    click(buttonOf(voice, "default"));
    await settle();
  }
  const chosen = ["anna", "ben"].map((voice) => buttonOf(voice, "default").getAttribute("aria-pressed"));
  expect(chosen).toEqual(["false", "true"]);
});

test("a voice on its way says how far it has come, and one that turns out to be damaged can be installed again", async () => {
  const playing = vi.fn(async () => {});
  class Speaker {
    onended = () => {};
    play = () => playing().then(() => this.onended());
  }
  vi.stubGlobal("Audio", Speaker);
  const arriving = Promise.withResolvers<Awaited<ReturnType<typeof installVoice>>>();
  installVoice.mockReturnValueOnce(arriving.promise);
  await showScreen(<VoiceLibrary tourTarget="" />);
  click(buttonOf("anna", "install"));
  for (const voiceId of ["anna", "ben"])
    act(() => onProgress({ voiceId, done: voiceId === "anna" ? 3 : 9, total: 12 }));
  expect(buttonOf("anna", "progress").textContent).toBe("25%");
  arriving.resolve({ ...voiceOf("anna"), bytes: 5_000_000 });
  await settle();
  // A voice takes more room on the disk than its download.
  const sizes = Array.from(document.querySelectorAll(".vs-meta"), ({ textContent }) => textContent);
  expect(sizes).toEqual([expect.stringContaining("MB"), expect.not.stringContaining("MB")]);

  /** What is said above the voices and on the card, and whether the voice can still be chosen. */
  const heard = async () => {
    click(buttonOf("anna", "preview"));
    expect(buttonOf("anna", "preview").getAttribute("aria-busy")).toBe("true");
    await settle();
    expect(buttonOf("anna", "preview").getAttribute("aria-busy")).toBeNull();
    const card = byTestId("voice-card-anna");
    return [has("voices-error"), card.querySelector("[data-error]") !== null, buttonOf("anna", "default") !== null];
  };
  playing.mockRejectedValueOnce(new Error("no loudspeaker"));
  expect([await heard(), await heard()]).toEqual([
    [true, false, true],
    [false, false, true],
  ]);
  click(buttonOf("ben", "install"));
  await settle();
  const failed = () =>
    [...document.querySelectorAll("article [data-error]")].map((said) => said.closest("article")?.dataset.testid);
  previewVoice.mockRejectedValueOnce(new Error("no model")).mockRejectedValueOnce(new Error("no model"));
  expect(await heard()).toEqual([true, true, false]);
  expect(failed()).toEqual(["voice-card-anna"]);
  previewVoice.mockRejectedValueOnce(new Error("no model")).mockRejectedValueOnce(new Error("no model"));
  click(buttonOf("ben", "preview"));
  await settle();
  expect(failed()).toEqual(["voice-card-anna", "voice-card-ben"]);
  click(buttonOf("anna", "install"));
  await settle();
  expect(await heard()).toEqual([false, false, true]);
  vi.unstubAllGlobals();
});

test("a build without an address for voices and a system without an engine are named, and not the connection", async () => {
  const said = async (listVoices: () => unknown) => {
    listCatalog.mockImplementationOnce(async () => (await listVoices()) as never);
    await showScreen(<VoiceLibrary tourTarget="" />);
    const texts = Array.from(document.querySelectorAll(".vs-status"), ({ textContent }) => textContent);
    return texts.at(-1);
  };
  const fail = () => {
    throw new Error("catalog fetch failed: 500");
  };
  expect(await said(fail)).toMatch(/Check your connection.*Retry/);
  for (const name of ["VITE_VOICE_MIRROR_HOST", "CORVANE_TTS_CATALOG_URL"]) vi.stubEnv(name, "");
  expect(await said(catalogUrl)).toMatch(/^(?!.*connection).*no address for voices/);
  vi.unstubAllEnvs();
  vi.stubGlobal("process", { ...process, platform: "win32", arch: "arm64" });
  expect(await said(fetchCatalog)).toMatch(/^(?!.*connection).*Windows for ARM/);
  vi.unstubAllGlobals();
});

test("a full disk is named as such", async () => {
  installVoice.mockRejectedValueOnce(new Error("ENOSPC: no space left on device, write"));
  await showScreen(<VoiceLibrary tourTarget="" />);
  click(buttonOf("anna", "install"));
  await settle();
  expect(byTestId("voices-error").textContent).toMatch(/disk|space/i);
  expect(byTestId("voices-error").textContent).not.toContain("ENOSPC");
});

test("a removed voice takes its audiobooks along, and no other's", async () => {
  await showScreen(<VoiceLibrary tourTarget="" />);
  for (const voice of ["anna", "ben"]) {
    click(buttonOf(voice, "install"));
    await settle();
    await memory.database.run(
      "INSERT INTO hybrid_books (id, user_id, server_id, title, language, content, created_at) VALUES (?, '', 's', 'T', 'de', '', '')",
      [voice],
    );
    await memory.database.run("INSERT INTO tts_audiobooks VALUES (?, ?, 'h', 'ready', 0, 0, 0, '')", [voice, voice]);
  }
  await memory.database.run("UPDATE tts_audiobooks SET status = 'partial' WHERE voice_id = 'ben'", []);
  click(buttonOf("anna", "remove"));
  expect(removeVoice).not.toHaveBeenCalled();
  click(buttonOf("anna", "remove-confirm"));
  await settle();
  expect(removeVoice.mock.calls).toEqual([["anna"]]);
  expect(buttonOf("anna", "install")).not.toBeNull();
  const left = [...document.querySelectorAll<HTMLElement>("[data-testid=audiobook-card]")];
  expect(left.map(({ dataset }) => dataset.bookId)).toEqual(["ben"]);
  expect(byTestId("audiobook-bake").textContent).toBe("Resume");
  click(buttonOf("anna", "install"));
  await settle();
  const warnings = ["anna", "ben"].map((voice) => {
    click(buttonOf(voice, "remove"));
    return document.querySelector(".vs-cascade") !== null;
  });
  expect(warnings).toEqual([false, true]);
});

test("a catalog that is out of reach is asked for again", async () => {
  listCatalog.mockRejectedValueOnce(new Error("offline"));
  await showScreen(<VoiceLibrary tourTarget="" />);
  click(byTestId("error-banner").querySelector("button")!);
  await settle();
  expect([has("error-banner"), has("voice-card-anna")]).toEqual([false, true]);
});

test("an audiobook tells how far its own voice has come, and can be deleted once it is whole", async () => {
  await memory.database.run(
    "INSERT INTO hybrid_books (id, user_id, server_id, title, language, content, created_at) VALUES ('b', '', 's', 'T', 'de', '', '')",
    [],
  );
  await memory.database.run(
    "INSERT INTO tts_audiobooks VALUES ('b', 'anna', 'h', 'partial', 1, 8, 0, '2'), ('b', 'ben', 'h', 'ready', 8, 8, 0, '1')",
    [],
  );
  const job = { bookId: "b", voiceId: "anna", done: 2, total: 8, chapter: "I", sentence: "Es war", baked: 1 };
  const setPhase = (phase: "generating" | "ready" | "paused") =>
    act(() => useAudiobookJobStore.setState({ jobs: { b: { ...job, phase } as never } }));
  setPhase("generating");
  await showScreen(<VoiceLibrary tourTarget="" />);
  const cards = () =>
    [...document.querySelectorAll("[data-testid=audiobook-card]")].map((card) => [
      card.querySelector(".vs-status")?.textContent?.match(/\d+%/)?.[0],
      card.querySelector("button")?.dataset.testid,
    ]);
  expect(cards()).toEqual([
    ["25%", "audiobook-bake"],
    ["100%", "audiobook-delete"],
  ]);
  setPhase("paused");
  expect(cards()[0]).toEqual([undefined, "audiobook-bake"]);
  await memory.database.run("UPDATE tts_audiobooks SET status = 'ready', done_sentences = 8", []);
  setPhase("ready");
  await settle();
  expect(cards().map(([, button]) => button)).toEqual(["audiobook-delete", "audiobook-delete"]);
  useAudiobookJobStore.setState({ jobs: {} });
  keepPressesTogether();
  const remove = async () => {
    deleteAudiobook.mockClear();
    doubleClick(byTestId("audiobook-delete"));
    expect(deleteAudiobook).not.toHaveBeenCalled();
    click(byTestId("audiobook-delete-confirm"));
    await settle();
    return cards();
  };
  deleteAudiobook.mockRejectedValueOnce(new Error("in use"));
  // After the failure, the delete button has to be pressed twice again.
  expect((await remove()).map(([, button]) => button)).toEqual(["audiobook-delete", "audiobook-delete"]);
  expect(await remove()).toHaveLength(1);
});

test("an audiobook is paused and goes on after the chapters that it has", async () => {
  const start = vi.fn();
  const pause = vi.fn(() => useAudiobookJobStore.setState({ jobs: {} }));
  await memory.database.run(
    "INSERT INTO hybrid_books (id, user_id, server_id, title, language, content, created_at) VALUES ('b', '', 's', 'T', 'de', '', '')",
    [],
  );
  await memory.database.run("INSERT INTO tts_audiobooks VALUES ('b', 'anna', 'h', 'partial', 1, 8, 0, '1')", []);
  for (const chapter of ["c", "d"]) {
    await memory.database.run("INSERT INTO tts_audio VALUES ('b', 'anna', 'h', ?, 0, 0, 'f', 1, '')", [chapter]);
  }
  const job = { bookId: "b", voiceId: "anna", done: 2, total: 8, chapter: "I", sentence: "Es war", baked: 1 };
  useAudiobookJobStore.setState({ start, pause, jobs: { b: { ...job, phase: "generating" } as never } });
  await showScreen(<VoiceLibrary tourTarget="" />);
  keepPressesTogether();
  doubleClick(byTestId("audiobook-bake"));
  expect([pause.mock.calls, start.mock.calls]).toEqual([[["b"]], []]);
  await settle();
  click(byTestId("audiobook-bake"));
  expect(start.mock.calls).toEqual([["b", "anna", 2]]);

  // Before anything is spoken, the book's text is read.
  const begun = { ...job, done: 0, total: 0, chapter: "", sentence: "", phase: "generating" };
  act(() => useAudiobookJobStore.setState({ jobs: { b: begun as never } }));
  expect(document.querySelector(".vs-status")?.textContent).toBe("Preparing…");
});

test("the language stays in view when its last voice goes", async () => {
  const french = { ...voiceOf("claire"), lang: "fr_FR", langName: "Français", files: [{ size: 1 }] };
  listCatalog.mockResolvedValueOnce([{ ...voiceOf("anna"), files: [{ size: 1 }] }, french]);
  await showScreen(<VoiceLibrary tourTarget="" />);
  click(byTestId("voices-lang-picker"));
  click(byTestId("voices-lang-picker-option-fr"));
  click(buttonOf("claire", "install"));
  await settle();
  document.body.replaceChildren();
  listCatalog.mockResolvedValueOnce([{ ...voiceOf("anna"), files: [{ size: 1 }] }, french]);
  await showScreen(<VoiceLibrary tourTarget="" />);
  click(buttonOf("claire", "remove"));
  click(buttonOf("claire", "remove-confirm"));
  await settle();
  expect(has("voice-card-claire")).toBe(true);
});
