/*
 * Measures the program's start, its sign-in screen, its database and a large media file in one
 * program, and the way to the shelf in a second one that has books. The first program goes through
 * five restarts before the database and media work, and it is stopped before `timesToShelf` starts
 * its own, so the two don't run at once. Most work is timed inside the page and comes back as
 * plain numbers. Repeated samples are reduced to their median, while the bulk write and the media
 * read are timed once each.
 */
import type { CorvaneBridge } from "#bridge/CorvaneBridge.ts";
import { cards } from "#e2e/app/shelf.ts";
import { startProgram } from "#e2e/driver.ts";
import { startWithBooks } from "#e2e/startWithBooks.ts";
import { median, type Row } from "../Row.ts";
import { UnwatchedPage } from "../UnwatchedPage.ts";

declare const corvane: CorvaneBridge;

const BOOKS = 12;
const MEDIA_BYTES = 30 * 1024 * 1024;

/** The start, the database and the media files: what everything else stands on. */
export async function rows(): Promise<Row[]> {
  const program = await startProgram();
  const starts: number[] = [];
  const signIns: number[] = [];
  for (let run = 0; run < 5; run += 1) {
    // Wall-clock time is needed here, because the end of the span is read in another process,
    // whose `performance.now()` counts from a different moment.
    const startedAt = Date.now();
    await program.restart();
    const painted = await program.page.evaluate(
      () =>
        new Promise<number>((resolve) => {
          // The paint may well be over before this function runs. `buffered` below hands over past
          // entries too, without which the promise could wait for a paint that never comes again.
          const observer = new PerformanceObserver((list) => {
            const paint = list.getEntriesByName("first-contentful-paint")[0];
            // Adding the page's origin turns a time within the page into wall-clock time. With an
            // origin of 10,000 and a paint at 300, this gives 10,300; had the command been given
            // at 9,200, the start took 1,100 ms.
            if (paint) resolve(performance.timeOrigin + paint.startTime);
          });
          observer.observe({ type: "paint", buffered: true });
        }),
    );
    starts.push(painted - startedAt);
    await program.page.getByTestId("login-form").waitFor();
    // The function is sent to the page as source text, so it can use nothing from this module.
    signIns.push(await program.page.evaluate(drawnAfterMs));
  }

  const database = await UnwatchedPage.during(program, (page) =>
    page.evaluate(async () => {
      const timed = async (work: () => Promise<unknown>) => {
        const startedAt = performance.now();
        await work();
        return performance.now() - startedAt;
      };
      await corvane.sqlite.exec("CREATE TABLE bench (id INTEGER PRIMARY KEY, word TEXT)");
      const single: number[] = [];
      for (let run = 0; run < 5; run += 1) {
        // Every run inserts the ids 0 to 999 again, which the primary key would refuse if the old
        // rows were still there. The clearing stays outside the timed part.
        await corvane.sqlite.exec("DELETE FROM bench");
        // Each insert waits for the one before, so the figure holds a full round trip to the main
        // process per row. A total of 200 ms makes 0.2 ms for one.
        const thousand = await timed(async () => {
          for (let id = 0; id < 1000; id += 1)
            await corvane.sqlite.run("INSERT INTO bench VALUES (?, ?)", [id, "Wort"]);
        });
        single.push(thousand / 1000);
      }
      const bulk = await timed(async () => {
        const tx = await corvane.sqlite.txBegin();
        const values = Array(100).fill("(?, ?)").join(", ");
        // The last single run leaves the ids 0 to 999 in the table, so these begin at 1000. A
        // hundred statements of a hundred rows each end at id 10,999.
        for (let first = 1000; first < 11_000; first += 100) {
          // The pairs are flattened to match the placeholders: 1000, "Wort", 1001, "Wort" and so
          // on, 200 values for one statement.
          const params = Array.from({ length: 100 }, (_, index) => [first + index, "Wort"]).flat();
          await corvane.sqlite.txRun(tx, `INSERT INTO bench VALUES ${values}`, params);
        }
        await corvane.sqlite.txCommit(tx);
        // Reading back is part of the timed work, and the condition leaves out the thousand rows
        // of the single inserts.
        const read = await corvane.sqlite.select("SELECT * FROM bench WHERE id >= 1000", []);
        if (read.length !== 10_000) throw new Error(`read ${read.length} rows`);
      });
      await corvane.sqlite.exec("DROP TABLE bench");
      return { single, bulk };
    }),
  );

  const media = await UnwatchedPage.during(program, (page) =>
    page.evaluate(async (size) => {
      // Only a picture is served: this one says that it is a PNG of one point.
      const picture = new Uint8Array(size);
      picture.set([137, 80, 78, 71, 13, 10, 26, 10, 0, 0, 0, 13, 73, 72, 68, 82, 0, 0, 0, 1, 0, 0, 0, 1]);
      // Saving happens before the clock starts, so only the reading is measured.
      const address = await corvane.covers.save("local_bench", picture, "png");
      const startedAt = performance.now();
      // `fetch` already resolves when the headers are there; the wait for `arrayBuffer` is what
      // covers the whole body.
      const read = (await (await fetch(address)).arrayBuffer()).byteLength;
      if (read !== size) throw new Error(`read ${read} bytes`);
      return performance.now() - startedAt;
    }, MEDIA_BYTES),
  );

  await program.stop();
  const toShelf = await timesToShelf();
  return [
    { name: "start of the program to its first paint", value: median(starts), unit: "ms", aim: 1500 },
    { name: "second start, from its command to the shelf", value: median(toShelf), unit: "ms", aim: 800 },
    { name: "the sign-in screen, from the start of its page", value: median(signIns), unit: "ms", aim: 1000 },
    { name: "one sqlite:run, of 1,000 one after another", value: median(database.single), unit: "ms", aim: 0.5 },
    { name: "10,000 rows written in one transaction and read back", value: database.bulk, unit: "ms", aim: 300 },
    { name: "30 MB through the media scheme", value: media, unit: "ms", aim: 500 },
  ];
}

/** How long the shelf takes to appear for somebody who is signed in and has some books. */
async function timesToShelf(): Promise<number[]> {
  const { program, backend, addLocalBook } = await startWithBooks();
  // The sentence has 13 characters with its space, so each book holds 260,000.
  for (let number = 0; number < BOOKS; number += 1) addLocalBook(`Book ${number}`, "It was late. ".repeat(20_000));
  // This start isn't timed. The measured ones follow a start that has already shown the books
  // once.
  await program.restart();
  await cards(program).first().waitFor();
  const times: number[] = [];
  for (let run = 0; run < 5; run += 1) {
    times.push(
      await UnwatchedPage.during(program, async (page) => {
        const shownAt = await page.evaluate(async () => {
          // `requestAnimationFrame` serves as the promise's executor and calls its resolve
          // function at the next frame, so the shelf is looked for once per frame.
          while (!document.querySelector("[data-book-id]")) await new Promise(requestAnimationFrame);
          return performance.timeOrigin + performance.now();
        });
        return shownAt - page.launchedAt;
      }),
    );
  }
  await program.stop();
  await backend.close();
  return times;
}

/** When the last large piece of the first screen was drawn, counted from the start of its page. */
function drawnAfterMs(): Promise<number> {
  return new Promise((resolve) => {
    // The browser reports a further entry whenever a larger piece is drawn, so the last one of the
    // batch is the largest so far. Only the first batch counts, as a promise settles once.
    new PerformanceObserver((list) => resolve(list.getEntries().at(-1)!.startTime)).observe({
      type: "largest-contentful-paint",
      buffered: true,
    });
  });
}
