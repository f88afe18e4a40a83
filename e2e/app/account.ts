import type { Program } from "../driver.ts";
import type { Account } from "../startWithBackend.ts";
import { waitForShelf } from "./shelf.ts";

/** Signs in on the login screen and waits for the shelf. */
export async function signIn(program: Program, { email, password }: Account): Promise<void> {
  await submit(program, { "login-email": email, "login-password": password });
  await waitForShelf(program);
}

export async function signInAsGuest(program: Program): Promise<void> {
  await program.click("login-guest");
  await program.click("guest-dialog-start");
  await waitForShelf(program);
  await endTour(program);
}

/** Ends the tour of a new account or guest, which takes every press on the page. */
export async function endTour({ page }: Program): Promise<void> {
  await page.evaluate(() => localStorage.setItem("corvane-tour", '{"done":true}'));
  await page.reload();
}

/** Signs out by the user menu, on any screen that has one. */
export async function signOut(program: Program): Promise<void> {
  await program.click("user-menu-btn");
  await program.click("user-menu-signout");
  await program.page.getByTestId("login-form").waitFor();
}

/** Fills the fields with these test ids and submits the last one's form. */
export async function submit({ page }: Program, fields: Record<string, string>): Promise<void> {
  for (const [testId, value] of Object.entries(fields)) await page.getByTestId(testId).fill(value);
  await page.getByTestId(Object.keys(fields).at(-1)!).press("Enter");
}
