import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { Program } from "./driver.ts";
import { ANNA } from "./startWithBackend.ts";
import { startWithBooks } from "./startWithBooks.ts";

const HOME = "/";
const story = Array.from({ length: 400 }, (_, n) => `The rain fell on street number ${n}.`).join(" ");

const isAt = ({ page }: Program, path: string) => page.waitForURL((url) => url.pathname === path);

test("read offline and killed, the program starts without network and sends the last position later", async () => {
  const { program, backend, addCloudBook, addLocalBook, goTo } = await startWithBooks();
  const shownPage = () => program.page.getByTestId("page-indicator").textContent();
  const read = async (bookId: string, pages: number) => {
    await goTo(`/read/${bookId}`);
    await expect.poll(shownPage).toMatch(/^1 \/ \d+$/);
    for (let page = 2; page <= pages; page += 1) {
      await program.page.keyboard.press("ArrowRight");
      await expect.poll(shownPage).toMatch(new RegExp(`^${page} /`));
    }
  };
  const cloudId = await addCloudBook("cloud", story);
  const localId = addLocalBook("local", story);
  await read(cloudId, 2);
  await backend.control!.setOutage("refuse");
  await program.page.keyboard.press("ArrowRight");
  await expect.poll(shownPage).toMatch(/^3 /);
  const waiting = () => program.database().prepare("SELECT count(*) FROM outbox").pluck().get();
  await expect.poll(waiting).toBe(1);

  await program.kill();
  await program.start();
  await isAt(program, HOME);
  await read(localId, 2);

  await backend.control!.reset();
  await program.page.evaluate(() => dispatchEvent(new Event("online")));
  await expect.poll(waiting).toBe(0);
  const sent = backend.control!.requests.filter(({ method }) => method !== "GET");
  const position = program.database().prepare("SELECT progress_raw_start FROM hybrid_books WHERE id = ?").pluck();
  expect(sent.map(({ body }) => JSON.parse(body))).toEqual([
    expect.objectContaining({ bookId: cloudId, rawStart: position.get(cloudId) }),
  ]);
  expect(JSON.stringify(backend.control!.requests)).not.toContain(localId);
  await backend.close();
});

test("no log holds what opens an account, whichever way its reader came in and out", async () => {
  const { program, backend } = await startWithBooks();
  const { page } = program;
  const secrets = [ANNA.password, "new-Secret-1", "provider-Secret-2"];
  const leave = async () => {
    secrets.push(await page.evaluate(() => localStorage.getItem("corvane_session_token") ?? ""));
    await program.click("user-menu-btn");
    await program.click("user-menu-signout");
    await isAt(program, "/login");
  };
  await leave();

  await program.click("login-to-forgot");
  await page.getByTestId("forgot-email").fill(ANNA.email);
  await page.keyboard.press("Enter");
  await expect.poll(() => backend.codes().at(-1)?.link).toBeTruthy();
  const { search, searchParams } = new URL(backend.codes().at(-1)!.link!);
  secrets.push(searchParams.get("secret")!);
  await page.goto(new URL(`/reset-password${search}`, page.url()).href);
  for (const field of ["reset-password", "reset-confirm-password"]) await page.getByTestId(field).fill(secrets[1]!);
  await page.keyboard.press("Enter");
  await page.getByTestId("reset-password-fields").waitFor({ state: "detached" });

  await page.goto(new URL("/login", page.url()).href);
  await page.getByRole("button", { name: /Google/ }).click();
  await expect.poll(() => program.openedAddresses()).toHaveLength(1);
  const answer = await fetch(program.openedAddresses()[0]!, {
    method: "POST",
    body: new URLSearchParams({ email: "anna@gmail.test", password: secrets[2]! }),
  });
  const link = answer.headers.get("Refresh")!.replace("0; url=", "");
  secrets.push(new URL(link).searchParams.get("secret")!);
  program.launch(link);
  await isAt(program, HOME);
  await leave();
  // A link opens the program once.
  program.launch(link);
  await expect.poll(() => program.log()).toContain("return link refused");
  expect(new URL(page.url()).pathname).toBe("/login");

  const folder = join(program.profile, "logs");
  const logs = readdirSync(folder).map((name) => readFileSync(join(folder, name), "utf8"));
  expect(secrets.filter((secret) => !secret || logs.some((log) => log.includes(secret)))).toEqual([]);
  await backend.close();
});
