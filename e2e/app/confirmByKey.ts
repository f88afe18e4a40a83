import type { Program } from "../driver.ts";

/** Of two presses that follow each other at once, the second does nothing more than the first. */
export async function pressOnceMore({ page }: Program, key: "Enter" | "Space" = "Enter"): Promise<void> {
  await page.waitForTimeout(400);
  await page.keyboard.press(key);
}
