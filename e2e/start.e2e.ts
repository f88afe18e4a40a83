/*
 * Starts the program on an empty profile, kills it and checks that its storage is still there
 * after the next start.
 */
import { expect, test } from "vitest";
import { startProgram } from "./driver.ts";

test("an empty profile gets its database and is found again after a kill", async () => {
  const program = await startProgram();
  expect(await program.page.title()).toContain("Corvane");
  await expect.poll(() => program.database().pragma("user_version", { simple: true })).toBe(6);
  await program.page.evaluate(() => localStorage.setItem("kept", "yes"));

  await program.kill();
  await program.start();
  expect(await program.page.evaluate(() => localStorage.getItem("kept"))).toBe("yes");
  // The log covers both runs, so each start adds one message.
  await expect.poll(() => program.log().match(/\[main\] page did-finish-load/g)).toHaveLength(2);
});
