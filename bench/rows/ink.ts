import { takeUpPen } from "../../e2e/app/ink.ts";
import { openBook } from "../../e2e/app/reader.ts";
import { startWithBooks } from "../../e2e/startWithBooks.ts";
import { story } from "../../e2e/story.ts";
import { median, type Row } from "../Row.ts";

/** How fast the pen's line and the mark appear on the page. */
export async function rows(): Promise<Row[]> {
  const { program, addLocalBook, backend } = await startWithBooks();
  await program.page.setViewportSize({ width: 1280, height: 800 });
  await openBook(program, addLocalBook("Story", story("Ida", 300)));
  await takeUpPen(program);
  const { live, marks } = await program.page.evaluate(strokeTimes);
  await program.stop();
  await backend.close();
  return [
    { name: "a move of the pen, until its line is drawn", value: median(live), unit: "ms", aim: 16 },
    { name: "the end of a stroke, until it is a mark on its words", value: median(marks), unit: "ms", aim: 10 },
  ];
}

/** Runs in the page, so it has all it needs in itself. Underlines one word after the other. */
async function strokeTimes(): Promise<{ live: number[]; marks: number[] }> {
  const layer = document.querySelector(".ink-layer") as HTMLElement;
  const line = layer.querySelector(".ink-live path") as SVGPathElement;
  // The browser refuses to capture a pointer that doesn't exist.
  layer.setPointerCapture = () => {};
  const send = (type: string, clientX: number, clientY: number) => {
    const pen = { pointerType: "pen", isPrimary: true, pointerId: 1, button: 0, bubbles: true };
    layer.dispatchEvent(new PointerEvent(type, { ...pen, clientX, clientY }));
  };
  const times = { live: [] as number[], marks: [] as number[] };
  for (const word of [...document.querySelectorAll(".reader-content [data-word]")].slice(20, 60)) {
    const { left, bottom, width } = word.getBoundingClientRect();
    send("pointerdown", left, bottom);
    for (let step = 1; step <= 200; step += 1) {
      const before = line.getAttribute("d");
      const startedAt = performance.now();
      send("pointermove", left + (width * step) / 200, bottom + (step % 2));
      line.getBoundingClientRect();
      if (line.getAttribute("d") === before) throw new Error("the line did not grow");
      times.live.push(performance.now() - startedAt);
    }
    const count = () => document.querySelectorAll(".ink-mark").length;
    const before = count();
    const startedAt = performance.now();
    send("pointerup", left + width, bottom);
    // The mark has to be drawn before the next task, or it would come a frame late.
    await null;
    if (count() === before) throw new Error("the stroke made no mark");
    times.marks.push(performance.now() - startedAt);
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  return times;
}
