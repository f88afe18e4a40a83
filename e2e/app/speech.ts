import type { CorvaneBridge } from "#bridge/CorvaneBridge.ts";
import { type AudioCue, cueIndexAt, parseVttCues } from "#core/speech/cues/vttCues.ts";
import type { Program } from "../driver.ts";

/** Installs a voice of the voice server as the program does, past its screen. */
export async function installVoice({ page }: Program, voiceId: string): Promise<void> {
  await page.evaluate(async (voiceId) => {
    const { tts, sqlite } = (globalThis as unknown as { corvane: CorvaneBridge }).corvane;
    const { id, name, lang, langName, quality, bytes } = await tts.installVoice(voiceId);
    await sqlite.run("INSERT INTO tts_voices VALUES (?, ?, ?, ?, ?, ?, 0, 'now')", [
      ...[id, name, lang, langName, quality, bytes],
    ]);
  }, voiceId);
}

/** Has the open book spoken, and waits until it is heard. */
export async function generateAudiobook(program: Program): Promise<void> {
  await openPlayer(program);
  await program.click("reader-notice-generate");
  await waitForSound(program);
}

export async function openPlayer({ page }: Program): Promise<void> {
  if (!(await page.getByTestId("audio-dock").isVisible())) await page.getByTestId("listen-btn").click();
}

/** The button that plays and pauses. */
export async function pressPlay(program: Program): Promise<void> {
  await openPlayer(program);
  await program.click("dock-play");
}

/** Waits until some more of the book was heard. */
export async function waitForSound({ page }: Program): Promise<void> {
  await page.waitForFunction(() => {
    const audio = document.querySelector("audio");
    return audio && !audio.paused && audio.currentTime > 0.2;
  });
}

/** Moves the voice to a part of the whole book, by pulling along the player's line, and somewhat off it. */
export async function scrubTo({ page }: Program, fraction: number): Promise<void> {
  const { x = 0, y = 0, width = 0, height = 0 } = (await page.getByTestId("dock-scrubber").boundingBox()) ?? {};
  await page.mouse.move(x + 1, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + width * fraction, y - height, { steps: 4 });
  await page.mouse.up();
}

export async function speakAtRate({ page }: Program, rate: number): Promise<void> {
  await page.evaluate((rate) => {
    const audio = document.querySelector("audio");
    if (audio) Object.assign(audio, { defaultPlaybackRate: rate, playbackRate: rate });
  }, rate);
}

/** Lets the voice speak fast until the page curls. */
export async function hurryToNextPage(program: Program): Promise<void> {
  await speakAtRate(program, 8);
  await program.page.waitForFunction(() => {
    const isTurning = document.querySelector(".page-curl") !== null;
    const audio = document.querySelector("audio");
    if (isTurning && audio) Object.assign(audio, { defaultPlaybackRate: 1, playbackRate: 1 });
    return isTurning;
  });
}

interface Heard {
  /** The word that is lit up, and where it stands in the book. */
  lit: { text: string; rawStart: number }[];
  /** What the voice says at this moment. */
  cue: AudioCue | undefined;
}

/** Compares page and sound. To be asked while the player is paused. */
export async function heard(program: Program): Promise<Heard> {
  const { source, time, lit } = await program.page.evaluate(() => {
    const { src, currentTime } = document.querySelector("audio") as HTMLAudioElement;
    // The copy of a page that is being turned has lit words of its own, which don't count.
    const words = [...document.querySelectorAll<HTMLElement>('[data-testid="reader-page"] .el-word-hi')];
    const lit = words.map(({ dataset }) => ({ text: dataset.word ?? "", rawStart: Number(dataset.rawStart) }));
    return { source: src, time: currentTime, lit };
  });
  const [bookId, voiceId, hash, file] = new URL(source).pathname.split("/").slice(-4);
  const row = program
    .database()
    .prepare("SELECT vtt FROM tts_audio WHERE book_id = ? AND voice_id = ? AND content_hash = ? AND file = ?")
    .get(bookId, voiceId, hash, file) as { vtt: string };
  const cues = parseVttCues(row.vtt);
  return { lit, cue: cues[cueIndexAt(cues, time)] };
}
