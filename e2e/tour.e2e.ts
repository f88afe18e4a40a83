/*
 * Drives the guided tour in the running program; each test starts a program and a backend of its
 * own. A step is recognised by the counter in the tour's frame, and the tests wait for it before
 * they press "next", so that a click is not spent on the step before. How the tour ended is read
 * from localStorage in the page. Between them the tests go through to the last step, break off
 * with Escape after a reload, and skip from the fourth step in a small window.
 */
import { expect, test } from "vitest";
import type { Program } from "./driver.ts";
import { startWithBackend } from "./startWithBackend.ts";

const STEPS = 15;

async function beginAsGuest(program: Program): Promise<void> {
  await program.click("login-guest");
  await program.click("guest-dialog-start");
}

/** The counter of the bubble, once the step is there to be read. */
function waitForStep({ page }: Program, number: number): Promise<unknown> {
  // Two digits keep the steps apart, because hasText also matches inside a longer text: "1 / 15"
  // would be found in "11 / 15", "01 / 15" is not.
  const counter = String(number).padStart(2, "0");
  return page
    .locator('[data-testid="tour-frame"]:not([data-unplaced])', { hasText: `${counter} / ${STEPS}` })
    .waitFor();
}

/**
 * A missing entry reads as an empty object, which does not equal { done: true }.
 */
const tourState = ({ page }: Program) => page.evaluate(() => JSON.parse(localStorage.getItem("corvane-tour") ?? "{}"));

test('from an empty profile, "next" alone leads through every feature to the shelf', async () => {
  const { program, backend } = await startWithBackend();
  const { page } = program;
  await beginAsGuest(program);
  // The click at step 15 is part of the loop, too: it is the one that closes the tour.
  for (let step = 1; step <= STEPS; step += 1) {
    await waitForStep(program, step);
    if (step === 4) await expect.poll(() => page.getByTestId("word-card").innerText()).toContain("Ungeziefer");
    if (step === 5) await expect.poll(() => page.locator('[data-tour-target="sentence"]').isVisible()).toBe(true);
    if (step === 7) {
      // Back at the step before, the marked word still has its card.
      await page.locator(".tour-back").click();
      await waitForStep(program, 6);
      await expect.poll(() => page.getByTestId("word-card").innerText()).toContain("Ungeziefer");
      // Forward again to 7, so that the loop's own click below leads to step 8 as usual.
      await program.click("tour-next");
      await waitForStep(program, 7);
    }
    if (step === 11) await expect.poll(() => page.getByTestId("flashcard").isVisible()).toBe(true);
    await program.click("tour-next");
  }
  await expect.poll(() => page.getByTestId("tour-bubble").count()).toBe(0);
  expect(await tourState(program)).toEqual({ done: true });
  expect(await page.getByTestId("book-card-title").allTextContents()).toEqual(["Die Verwandlung"]);
  await backend.close();
});

test("a reload goes on at the same step; Escape ends the tour for good", async () => {
  const { program, backend } = await startWithBackend();
  await beginAsGuest(program);
  await waitForStep(program, 1);
  await program.click("tour-next");
  await waitForStep(program, 2);
  await program.page.reload();
  await waitForStep(program, 2);
  await program.page.keyboard.press("Escape");
  await expect.poll(() => program.page.getByTestId("tour-bubble").count()).toBe(0);
  await program.restart();
  // The shelf tab shows that Home has been drawn. Without this wait, a count of no bubbles could
  // merely mean an empty page.
  await program.page.getByTestId("home-tab-shelf").waitFor();
  expect(await tourState(program)).toEqual({ done: true });
  expect(await program.page.getByTestId("tour-bubble").count()).toBe(0);
  await backend.close();
});

test("with large letters, the tabs of Home are in the user's sheet, where the tour finds them, too; without motion its marks go as well", async () => {
  const { program, backend } = await startWithBackend();
  const { page } = program;
  // Motion and window size are set before the tour begins, so that its first step already meets
  // them.
  await page.emulateMedia({ reducedMotion: "reduce" });
  await page.setViewportSize({ width: 640, height: 380 });
  await beginAsGuest(program);
  for (const step of [1, 2, 3]) {
    await waitForStep(program, step);
    await program.click("tour-next");
  }
  await waitForStep(program, 4);
  await page.getByTestId("word-card").waitFor();
  await program.click("tour-skip");
  // One selector covers bubble and tap marks, so zero means that neither is left.
  await expect.poll(() => page.locator('[data-testid="tour-bubble"], .tour-tap').count()).toBe(0);
  for (const [tab, title] of Object.entries({ notes: "Notes", shelf: "My Books" })) {
    await page.locator('[data-instance="user-sheet-btn"]').click();
    await program.click(`home-tab-${tab}`);
    await expect.poll(() => page.getByTestId("home-header-title").textContent()).toBe(title);
  }
  await backend.close();
});
