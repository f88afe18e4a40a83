/*
 * Checks what lasts when the network, the page's storage or a session goes away, and that no
 * secret is written down on the way. Each test starts with a signed-in reader and a backend of its
 * own. The program is then cut off, killed or signed out, and the result is read from its
 * database, its files and the requests that the backend has seen.
 */
import { readdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { endTour, signOut, submit } from "./app/account.ts";
import { openBook, pageCount, pageNumber, turnPage } from "./app/reader.ts";
import { waitForShelf } from "./app/shelf.ts";
import { ANNA, writesTo } from "./startWithBackend.ts";
import { startWithBooks } from "./startWithBooks.ts";
import { story } from "./story.ts";

test("read offline and killed, the program starts without network and sends the last position later", async () => {
  const { program, backend, addCloudBook, addLocalBook } = await startWithBooks();
  const cloudId = await addCloudBook("cloud", story("The rain", 400));
  const localId = addLocalBook("local", story("The rain", 400));
  await openBook(program, cloudId);
  await pageCount(program);
  await turnPage(program);
  await backend.control!.setOutage("refuse");
  await turnPage(program);
  // One turn was made with the network and one without, so page 3 is the place that still has to
  // be sent.
  expect(await pageNumber(program)).toBe(3);
  const waiting = () => program.database().prepare("SELECT count(*) FROM outbox").pluck().get();
  await expect.poll(waiting).toBe(1);

  await program.kill();
  // The outage still holds here, so the shelf and the local book have to come from the profile.
  await program.start();
  await waitForShelf(program);
  await openBook(program, localId);
  await pageCount(program);
  await turnPage(program);
  expect(await pageNumber(program)).toBe(2);

  await backend.control!.reset();
  // Only the backend was cut off and not the computer, so the browser doesn't report a return by
  // itself.
  await program.page.evaluate(() => dispatchEvent(new Event("online")));
  await expect.poll(waiting).toBe(0);
  const position = program.database().prepare("SELECT progress_raw_start FROM hybrid_books WHERE id = ?").pluck();
  // Exactly one write is expected, and it must carry the place that the program's own database
  // holds.
  expect(writesTo(backend).map(({ body }) => JSON.parse(body))).toEqual([
    expect.objectContaining({ bookId: cloudId, rawStart: position.get(cloudId) }),
  ]);
  // A book that exists only on this computer must not be mentioned to the backend, not even by its
  // id.
  expect(JSON.stringify(backend.control!.requests)).not.toContain(localId);
  await backend.close();
});

test("a reader stays signed in when the browser loses the page's storage, as on a full disk", async () => {
  const { program, backend } = await startWithBooks();
  const session = await program.page.evaluate(() => localStorage.getItem("corvane_session_token") ?? "");
  const copies = () => program.filesHolding(session).filter((path) => path.includes("IndexedDB"));
  // The copy has to be on the disk before the kill, or there would be nothing to restore from.
  await expect.poll(copies).not.toEqual([]);
  await program.kill();
  // Deletes the storage in whichever of the two folders it lies; force passes over the one that
  // doesn't exist.
  for (const folder of ["browser/Default", "."]) {
    rmSync(join(program.profile, folder, "Local Storage"), { recursive: true, force: true });
  }
  await program.start();
  await waitForShelf(program);
  await expect.poll(() => program.log()).toContain("[storage] lost, and taken from its copy");
  await backend.close();
});

test("no log holds what opens an account, whichever way its reader came in and out", async () => {
  const { program, backend } = await startWithBooks();
  const { page } = program;
  const secrets = [ANNA.password, "new-Secret-1", "provider-Secret-2"];
  // Reads the session token before signing out.
  const leave = async () => {
    secrets.push(await page.evaluate(() => localStorage.getItem("corvane_session_token") ?? ""));
    await signOut(program);
  };
  await leave();

  await program.click("login-to-forgot");
  await submit(program, { "forgot-email": ANNA.email });
  await expect.poll(() => backend.codes().at(-1)?.link).toBeTruthy();
  const { search, searchParams } = new URL(backend.codes().at(-1)!.link!);
  secrets.push(searchParams.get("secret")!);
  await program.load(`/reset-password${search}`);
  await submit(program, { "reset-password": secrets[1]!, "reset-confirm-password": secrets[1]! });
  await page.getByTestId("reset-password-fields").waitFor({ state: "detached" });

  await program.load("/login");
  await page.getByRole("button", { name: /Google/ }).click();
  await expect.poll(() => program.openedAddresses()).toHaveLength(1);
  // Stands in for the outside browser: it submits the provider's form and takes the return link
  // from the Refresh header, which has the form "0; url=…".
  const answer = await fetch(program.openedAddresses()[0]!, {
    method: "POST",
    body: new URLSearchParams({ email: "anna@gmail.test", password: secrets[2]! }),
  });
  const link = answer.headers.get("Refresh")!.replace("0; url=", "");
  secrets.push(new URL(link).searchParams.get("secret")!);
  program.launch(link);
  await waitForShelf(program);
  await endTour(program);
  await leave();
  // The link can't be used a second time.
  program.launch(link);
  await expect.poll(() => program.log()).toContain("return link refused");
  expect(new URL(page.url()).pathname).toBe("/login");

  const folder = join(program.profile, "logs");
  // Reads every file in the folder, so logs of earlier runs count too.
  const logs = readdirSync(folder).map((name) => readFileSync(join(folder, name), "utf8"));
  // A secret that could not be read counts as a failure as well, so the test can't pass by
  // searching for nothing.
  expect(secrets.filter((secret) => !secret || logs.some((log) => log.includes(secret)))).toEqual([]);
  await backend.close();
});
