/*
 * Measures how an answer streams onto the screen and how a silent model runtime affects the
 * program's start. `rows` scripts two answers on a local server and starts a watcher in the page
 * before it asks each question; each watcher ends by itself once the answer is complete.
 * `drawingTimes` times the pieces of the slow answer, `longestTask` the blocking of the window
 * during the fast one. That program is stopped before `startTimes` restarts two others.
 */
import { askBook, connectModels, openChat } from "../../e2e/app/models.ts";
import { openBook, pageCount } from "../../e2e/app/reader.ts";
import { startProgram } from "../../e2e/driver.ts";
import { startModelServer } from "../../e2e/model-server/startModelServer.ts";
import { startWithBooks } from "../../e2e/startWithBooks.ts";
import { story } from "../../e2e/story.ts";
import { median, type Row } from "../Row.ts";

const PIECES = 2000;

/** How fast an answer about the book is shown while it arrives. */
export async function rows(): Promise<Row[]> {
  const server = await startModelServer();
  const { program, addLocalBook, backend } = await startWithBooks();
  const { page } = program;
  await connectModels(program, server);
  await openBook(program, addLocalBook("Ida", story("Ida", 3000)));
  await pageCount(program);
  await openChat(program);

  const pieces = (count: number) => Array.from({ length: count }, (_, index) => `word ${index} `);
  server.answer("Slowly?", { text: pieces(40), pauseMs: 70 });
  server.answer("All of it?", { text: pieces(PIECES) });
  // Not awaited yet: the watcher resolves only when the answer is over, and the question is asked
  // on the next line.
  const drawn = page.evaluate(drawingTimes);
  await askBook(program, "Slowly?");
  const times = await drawn;
  // Pieces count from 0, so `word 1999` is in the last of the 2000 and marks the end of the
  // answer.
  const longest = page.evaluate(longestTask, `word ${PIECES - 1}`);
  await askBook(program, "All of it?");
  const longestMs = await longest;

  await program.stop();
  const silent = await startModelServer();
  silent.answerAt("/v1/models", { headersAfterMs: 60_000 });
  const starts = await startTimes([silent.origin, "http://127.0.0.1:9"]);
  await silent.close();
  await server.close();
  await backend.close();
  return [
    { name: "a piece of an answer, from its first byte to the screen", value: median(times), unit: "ms", aim: 16 },
    {
      name: `  longest wait of the window while ${PIECES.toLocaleString("en")} pieces arrive`,
      value: longestMs,
      unit: "ms",
      aim: 50,
    },
    {
      name: "start to the first screen while a runtime keeps silent",
      value: starts[0] ?? Number.NaN,
      unit: "ms",
      besides: `${Math.round(starts[1] ?? Number.NaN)} ms without one`,
    },
  ];
}

/** For each address of a runtime, how long the program takes to show a screen. In turns, as the machine's load changes. */
async function startTimes(runtimes: readonly string[]): Promise<number[]> {
  // Both programs are started before the clock is used; what is timed below is a restart.
  const programs = await Promise.all(
    runtimes.map((origin) => startProgram({ env: { CORVANE_LOCAL_LLM_URL: origin } })),
  );
  const times = programs.map((): number[] => []);
  for (let run = 0; run < 3; run += 1) {
    for (const [index, program] of programs.entries()) {
      const startedAt = performance.now();
      await program.restart();
      await program.page.getByTestId("login-form").waitFor();
      times[index]?.push(performance.now() - startedAt);
    }
  }
  for (const program of programs) await program.stop();
  return times.map(median);
}

// The functions below run in the page, so each has all it needs in itself.

/** For each piece of the next answer, the time until the frame that shows it is finished. */
async function drawingTimes(): Promise<number[]> {
  let arrivedAt = 0;
  const send = globalThis.fetch;
  // Wraps `fetch` until the answer is over; responses other than event streams pass through
  // untouched.
  globalThis.fetch = async (...request) => {
    const response = await send(...request);
    if (!response.headers.get("Content-Type")?.includes("event-stream")) return response;
    const watch = new TransformStream<Uint8Array, Uint8Array>({
      transform(bytes, controller) {
        // Keeps the arrival of the oldest piece not yet drawn. If pieces come at 100 and 110 and
        // are on screen at 115, one time of 15 ms is noted.
        arrivedAt ||= performance.now();
        controller.enqueue(bytes);
      },
    });
    return new Response(response.body?.pipeThrough(watch), response);
  };
  // Undefined means that no answer is streaming, an empty string that one has begun without text.
  // The first loop waits for text, the last one for undefined.
  const streamed = () => document.querySelector('[data-streaming="true"]')?.textContent;
  while (!streamed()) await new Promise(requestAnimationFrame);
  const times: number[] = [];
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = () => {
    if (arrivedAt) times.push(performance.now() - arrivedAt);
    arrivedAt = 0;
  };
  // The observer runs right after a change, before it is painted. Its message is handled in a task
  // of its own, which follows the frame if the change was made in a frame's callback.
  const drawing = new MutationObserver(() => port2.postMessage(null));
  drawing.observe(document.body, { subtree: true, childList: true, characterData: true });
  while (streamed() !== undefined) await new Promise((resolve) => setTimeout(resolve, 50));
  drawing.disconnect();
  globalThis.fetch = send;
  return times;
}

/**
 * Sets timers without delay one after another; how late one fires tells how long the thread was
 * busy.
 */
async function longestTask(lastWords: string): Promise<number> {
  let longest = 0;
  const isWhole = () => {
    const newest = [...document.querySelectorAll('[data-testid="chat-message"]')].at(-1);
    return newest?.textContent?.includes(lastWords) && !newest.hasAttribute("data-streaming");
  };
  while (!isWhole()) {
    const before = performance.now();
    await new Promise((resolve) => setTimeout(resolve));
    longest = Math.max(longest, performance.now() - before);
  }
  return longest;
}
