/*
 * Draws on the reader's page with the mouse and reads back which words the resulting marks cover.
 * Take up the pen first: this waits for the layout, and the strokes are aimed at word positions
 * measured on the screen. The drawing helpers turn word boxes into points and pass them to
 * drawStroke.
 */
import type { Program } from "../driver.ts";
import { pageCount } from "./reader.ts";

type Point = [x: number, y: number];

export async function takeUpPen(program: Program, tool: "pen" | "highlighter" = "pen"): Promise<void> {
  const { page } = program;
  // Until all pages are laid out, the words may move.
  await pageCount(program);
  // The button is pressed only while the bar is hidden, so a later call just changes the tool.
  if (!(await page.getByTestId("ink-bar").isVisible())) await page.locator('[data-instance="ink-pen-btn"]').click();
  await page.getByTestId(`ink-tool-${tool}`).click();
}

export async function drawStroke({ page }: Program, [first, ...others]: Point[]): Promise<void> {
  await page.mouse.move(...(first as Point));
  await page.mouse.down();
  // Four moves lead to each point, so the page sees a path rather than a jump.
  for (const point of others) await page.mouse.move(...point, { steps: 4 });
  await page.mouse.up();
}

/** A flat stroke from the beginning of a word to the end of another one on its line: under them, or through them. */
export async function drawAlong(
  program: Program,
  from: string,
  to: string,
  height: "under" | "through",
): Promise<void> {
  const [first, last] = [await wordBox(program, from), await wordBox(program, to)];
  // For a box at y 100 with height 20, "under" gives 120 and "through" gives 110.
  const y = first.y + first.height * (height === "under" ? 1 : 0.5);
  await drawStroke(program, [
    [first.x, y],
    [(first.x + last.x + last.width) / 2, y + 2],
    [last.x + last.width, y],
  ]);
}

export async function drawAround(program: Program, word: string): Promise<void> {
  const { x, y, width, height } = await wordBox(program, word);
  // Steps of an eighth of π make point 16 a full turn, so the seventeenth point falls on the first
  // and closes the ellipse. A word of 40 by 20 gets radii of 28 and 13.
  const points = Array.from({ length: 17 }, (_, at): Point => {
    const angle = (at * Math.PI) / 8;
    return [x + width / 2 + (width / 2 + 8) * Math.cos(angle), y + height / 2 + (height / 2 + 3) * Math.sin(angle)];
  });
  await drawStroke(program, points);
}

/** The marks that are shown, by their kinds, each with the words that it covers on the screen. */
export function shownMarks({ page }: Program): Promise<Record<string, string>> {
  return page.getByTestId("ink-mark").evaluateAll((marks) => {
    const words = [...document.querySelectorAll<HTMLElement>(".reader-content [data-word]")];
    const coveredBy = (boxes: DOMRect[]) =>
      words.filter((word) => {
        // A word counts as covered when its centre lies inside one of the mark's boxes; touching
        // an edge isn't enough.
        const { left, right, top, bottom } = word.getBoundingClientRect();
        const [x, y] = [(left + right) / 2, (top + bottom) / 2];
        return boxes.some((box) => box.left < x && x < box.right && box.top < y && y < box.bottom);
      });
    return Object.fromEntries(
      marks.map((mark) => {
        const boxes = [...mark.querySelectorAll(".ink-mark-hit")].map((hit) => hit.getBoundingClientRect());
        const text = coveredBy(boxes).map(({ dataset }) => dataset.word);
        return [(mark as HTMLElement).dataset.mark, text.join(" ")];
      }),
    );
  });
}

async function wordBox({ page }: Program, word: string) {
  const box = await page.locator(`.reader-content [data-word="${word}"]`).first().boundingBox();
  // Playwright gives null for an element that isn't visible.
  if (!box) throw new Error(`${word} is not on the page`);
  return box;
}
