/*
 * Measures a book read aloud: from a button to the sound, the work in each frame while words light
 * up, and the longest task while audio for a long book is made. `rows` puts bare measurements
 * beside the program's own, such as the engine's helper alone or a plain audio element. The steps
 * share one player, so each start is paired with a press that pauses it again, and later steps
 * rely on the audio made in the first loop. Times come from the page, from the browser's counters
 * or from a trace.
 */
import { fork } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { buildPrebakeSentences } from "#core/speech/generation/prebakeSentences.ts";
import { openBook, pageCount } from "../../e2e/app/reader.ts";
import { installVoice, openPlayer, pressPlay, waitForSound } from "../../e2e/app/speech.ts";
import type { Program } from "../../e2e/driver.ts";
import { startWithBooks } from "../../e2e/startWithBooks.ts";
import { story } from "../../e2e/story.ts";
import { startVoiceServer } from "../../e2e/voice-server/startVoiceServer.ts";
import { median, type Row } from "../Row.ts";

/**
 * Also the name of the voice's folder in the profile, where `bareEngineTime` looks for it.
 */
const VOICE = "de_DE-anna-medium";
const RUNS = 5;
const ROOT = join(import.meta.dirname, "..", "..");

/** A book that is read aloud. The voice is a small one that beeps: what is measured is all around it. */
export async function rows(): Promise<Row[]> {
  const server = await startVoiceServer();
  const shelf = await startWithBooks(server.env);
  const { program } = shelf;
  const { page } = program;
  await page.setViewportSize({ width: 1280, height: 800 });
  await installVoice(program, VOICE);

  const firstWords: number[] = [];
  const engine: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    // Another name in each story gives each run another text.
    const text = story(`Ida ${run}`, 200);
    await openBook(program, shelf.addLocalBook(`${run}`, text, {}, "de"));
    await pageCount(program);
    await openPlayer(program);
    firstWords.push(await timeToSound(program, "reader-notice-generate"));
    engine.push(await bareEngineTime(program, text));
    await pressPlay(program);
  }

  const starts: number[] = [];
  const bareStarts: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    // Goes forward and back in turns, so the runs stay around the same place and don't wander
    // through the book.
    await program.click(run % 2 === 0 ? "dock-next" : "dock-prev");
    await page.waitForTimeout(500);
    starts.push(await timeToSound(program, "dock-play"));
    // Pauses the player before the bare element plays the same file.
    await pressPlay(program);
    bareStarts.push(await page.evaluate(bareStartTime));
  }

  // The player is paused here. The row shows the difference to the measurement while speaking, so
  // the frame's other work drops out.
  const resting = await workPerFrame(program);
  await pressPlay(program);
  await waitForSound(program);
  const speaking = await workPerFrame(program);
  await pressPlay(program);

  await openBook(program, shelf.addLocalBook("long", story("Otto", 22_000), {}, "de"));
  await pageCount(program);
  await openPlayer(program);
  await page.getByTestId("reader-notice-generate").waitFor();
  // The player takes room from the page, and the book is laid out anew.
  await page.waitForTimeout(1000);
  await pageCount(program);
  // The same watch before anything is generated, as a yardstick for the wait during generation.
  const restingWait = await page.evaluate(longestWait, 8000);
  await page.evaluate(() => document.querySelector<HTMLElement>('[data-testid="reader-notice-generate"]')?.click());
  const { task, wait } = await longestTask(program, () => page.evaluate(longestWait, 8000));

  await program.stop();
  await shelf.backend.close();
  await server.close();
  return [
    {
      name: "a baked chapter, from the button to its sound",
      value: median(starts),
      unit: "ms",
      aim: 300,
      besides: `a bare audio element with the same file in memory ${Math.round(median(bareStarts))} ms`,
    },
    {
      name: "a book without audio, from the button to its first words",
      value: median(firstWords),
      unit: "ms",
      besides: `the bare engine takes ${Math.round(median(engine))} ms for the chapter`,
    },
    { name: "  the words lit up, in each frame", value: speaking - resting, unit: "ms", aim: 1 },
    {
      name: "  a long book: the window's longest task meanwhile",
      value: task,
      unit: "ms",
      aim: 50,
      besides: `longest wait ${Math.round(wait)} ms, ${Math.round(restingWait)} ms while nothing is made`,
    },
  ];
}

/** How long it takes from the press of the button to the first sound. */
async function timeToSound({ page }: Program, testId: string): Promise<number> {
  // A trial waits until the button can be clicked but doesn't click it, which keeps that wait out
  // of the measured time.
  await page.getByTestId(testId).click({ trial: true });
  return page.evaluate(async (testId) => {
    const audio = document.querySelector("audio") as HTMLAudioElement;
    const startedAt = performance.now();
    document.querySelector<HTMLElement>(`[data-testid="${testId}"]`)?.click();
    // The event comes in a later task, so a listener added in the same task as the click can't
    // miss it.
    await new Promise((resolve) => audio.addEventListener("playing", resolve, { once: true }));
    return performance.now() - startedAt;
  }, testId);
}

/** The engine's helper alone, from its start to the end of the first chapter. */
async function bareEngineTime({ profile }: Program, rawText: string): Promise<number> {
  const { sentences } = buildPrebakeSentences(rawText, [], "");
  const chapter = sentences.filter(({ chapterId }) => chapterId === "ch-0");
  // A `Map` keeps the order of insertion, so the paragraphs go to the engine in the order of the
  // book.
  const paragraphs = Map.groupBy(chapter, ({ paragraphId }) => paragraphId);
  // Taken before the fork, so the start of the process is part of the figure.
  const startedAt = performance.now();
  const helper = fork(join(ROOT, "dist-main", "tts-synth-uproc.js"), { serialization: "advanced", stdio: "ignore" });
  for (const sentences of paragraphs.values()) {
    helper.send({
      id: 1,
      text: sentences.map(({ text }) => text).join(" "),
      voiceDir: join(profile, "media", "tts-voices", VOICE),
      espeakDir: join(ROOT, "resources", "espeak-ng-data"),
    });
    // Each paragraph waits for a message before the next is sent, so the same id can serve them
    // all.
    await once(helper, "message");
  }
  helper.kill();
  return performance.now() - startedAt;
}

/** What the page's thread does in a frame, in milliseconds. */
async function workPerFrame({ page }: Program): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // Counts the time that the thread works, and not the time that it waits for other processes.
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  // The counter is a running total in seconds, so a span needs two readings.
  const busySeconds = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN;
  };
  const before = await busySeconds();
  const frames = await page.evaluate(async () => {
    const end = performance.now() + 5000;
    let frames = 0;
    for (; performance.now() < end; frames += 1) await new Promise(requestAnimationFrame);
    return frames;
  });
  // 0.6 seconds of work over 300 frames are 2 ms for each frame.
  return (((await busySeconds()) - before) * 1000) / frames;
}

/**
 * The fields of a trace event that are used here. In metadata events `args.name` holds the name of
 * a thread.
 */
interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** The time that the thread worked, in microseconds. */
  tdur?: number;
  args: { name?: string };
}

/** How long the page's thread works at most before it can turn to anything else. Other programs don't count. */
async function longestTask({ page }: Program, during: () => Promise<number>): Promise<{ task: number; wait: number }> {
  const browser = page.context().browser();
  if (!browser) throw new Error("the page has no browser");
  await browser.startTracing(page, { categories: ["toplevel", "__metadata"] });
  const wait = await during();
  const { traceEvents } = JSON.parse(`${await browser.stopTracing()}`) as { traceEvents: TraceEvent[] };
  // A thread's id is put together with that of its process, since events of several processes are
  // in one trace.
  const threadOf = ({ pid, tid }: TraceEvent) => `${pid}/${tid}`;
  // Chromium names the main thread of a page's process `CrRendererMain`; the metadata category has
  // to be traced for this name to appear.
  const pages = new Set(traceEvents.filter(({ args }) => args.name === "CrRendererMain").map(threadOf));
  const tasks = traceEvents.filter((event) => event.name.endsWith("RunTask") && pages.has(threadOf(event)));
  // Without tasks `Math.max` would return -Infinity, which would look like a very good figure.
  if (tasks.length === 0) throw new Error("the trace has no tasks of the page");
  // Microseconds become milliseconds: 48,000 are 48. A task without `tdur` counts as 0.
  return { task: Math.max(...tasks.map(({ tdur = 0 }) => tdur)) / 1000, wait };
}

// The functions below run in the page, so each has all it needs in itself.

async function bareStartTime(): Promise<number> {
  const { src } = document.querySelector("audio") as HTMLAudioElement;
  // Loads the whole file before the clock starts, so neither the request nor the transfer is
  // counted.
  const file = await (await fetch(src)).blob();
  const startedAt = performance.now();
  const audio = new Audio(URL.createObjectURL(file));
  void audio.play();
  await new Promise((resolve) => audio.addEventListener("playing", resolve, { once: true }));
  const time = performance.now() - startedAt;
  // Stops the sound, so that it doesn't play on into the next run.
  audio.pause();
  return time;
}

/**
 * Takes milliseconds. A timer without delay that fires after 30 ms means the thread was busy for
 * about that long; the last wait may run past the end.
 */
async function longestWait(duration: number): Promise<number> {
  const end = performance.now() + duration;
  let longest = 0;
  while (performance.now() < end) {
    const before = performance.now();
    await new Promise((resolve) => setTimeout(resolve));
    longest = Math.max(longest, performance.now() - before);
  }
  return longest;
}
