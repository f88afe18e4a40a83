/*
 * Drives the program against a backend whose answers and outages the tests control, and checks
 * what the reader sees while signing in. The first test cuts the network, the second takes one
 * account from sign-up to a changed password, and the third feeds prepared refusals to each form
 * and compares the alert. Each test starts its own program and backend and closes the backend at
 * its end.
 */
import { expect, test } from "vitest";
import { endTour, submit } from "./app/account.ts";
import { waitForShelf } from "./app/shelf.ts";
import { startWithBackend } from "./startWithBackend.ts";

test("an empty profile without network shows the sign-in; a guest comes in later and stays", async () => {
  const { program, backend } = await startWithBackend();
  // The outage comes after the start, so the restart is what makes the program come up without
  // network.
  await backend.control!.setOutage("drop");
  await program.restart();
  await program.page.getByTestId("login-form").waitFor();
  expect(backend.control!.requests).toEqual([]);

  // The dialog is opened and dismissed once first. Waiting until it is detached keeps the next
  // press from meeting the dialog that is still closing.
  await program.click("login-guest");
  await program.page.keyboard.press("Escape");
  await program.page.getByTestId("guest-dialog").waitFor({ state: "detached" });
  await program.click("login-guest");
  await program.click("guest-dialog-start");
  await expect
    .poll(() => program.page.getByTestId("guest-dialog").getByRole("alert").textContent())
    .toBe("Network error. Please try again.");

  // The dialog has stayed open after the error, so the same button tries again without a new
  // start.
  await backend.control!.setOutage(null);
  await program.click("guest-dialog-start");
  await waitForShelf(program);

  // Now a guest exists, so the same outage and restart must lead to the shelf, where the empty
  // profile got the sign-in.
  await backend.control!.setOutage("drop");
  await program.restart();
  await waitForShelf(program);
  await backend.close();
});

test("an account is made, forgets its password and is signed in again", async () => {
  const { program, backend } = await startWithBackend();
  const { page } = program;
  const email = "anna@corvane.test";
  await program.click("login-to-register");
  // The delay holds the registration open for a second, so that the extra Enter below falls into
  // the wait.
  backend.control!.answerNext({ path: "/api/v1/auth/register", delayMs: 1000 });
  const password = "first secret";
  await submit(program, {
    "register-username": "Anna",
    "register-email": email,
    "register-password": password,
    "register-confirm-password": password,
  });
  // submit has already pressed Enter once. This second press must not send another registration,
  // which the list of requests shows afterwards: it holds exactly one path.
  await page.keyboard.press("Enter");
  await expect.poll(() => page.getByTestId("verify-lede").textContent()).toContain(email);
  expect(backend.control!.requests.map(({ path }) => path)).toEqual(["/api/v1/auth/register"]);

  // The code has blanks around it, as when it is copied from a mail.
  await submit(program, { "verify-code": ` ${backend.codes().at(-1)!.code!} ` });
  await waitForShelf(program);
  await endTour(program);

  await program.load("/forgot-password");
  await submit(program, { "forgot-email": email });
  await expect.poll(() => page.getByTestId("auth-notice").textContent()).toContain("Check your email");
  const newPassword = "second secret";
  // The new password is set by posting to the link itself, outside the program, which therefore
  // learns of it only at its next load.
  await fetch(backend.codes().at(-1)!.link!, {
    method: "POST",
    body: new URLSearchParams({ password: newPassword, repeated: newPassword }),
  });

  // All sessions with the old password have ended, that of this program too.
  await program.load("/");
  await submit(program, { "login-email": email, "login-password": password });
  await expect.poll(() => page.getByRole("alert").textContent()).toBe("This password doesn’t belong to this address.");
  await submit(program, { "login-password": newPassword });
  await waitForShelf(program);
  // With a session in place, the login address leads on to the shelf.
  await program.load("/login");
  await waitForShelf(program);
  await backend.close();
});

test("every refusal of the backend has its text", async () => {
  const { program, backend } = await startWithBackend();
  const { page } = program;
  // Each row is a status, a body and the text expected for it. The act must send one request to
  // the path, which gets the prepared answer.
  async function expectTexts(path: string, act: () => Promise<void>, rows: [number, unknown, string][]) {
    for (const [status, body, text] of rows) {
      const answer = { path: `/api/v1/auth/${path}`, status, body };
      backend.control!.answerNext(answer);
      // The wait is set up before the act, or a quick answer could be missed. It also matters
      // where two rows in a row expect the same text, as the first two of the registration do:
      // without it, the alert left by the first would satisfy the second at once.
      const answered = page.waitForResponse((response) => response.url().endsWith(answer.path));
      await act();
      await answered;
      const shown = () => page.getByRole("alert").last().textContent();
      await expect.poll(shown, { message: JSON.stringify(answer) }).toBe(text);
    }
  }

  const network = "Network error. Please try again.";
  const taken = "This email is already registered — sign in instead, or reset your password";
  // An error text in the body is shown as it is. Without one, as with {} or a bare string, the
  // form falls back to its own text.
  await expectTexts("login", () => submit(program, { "login-email": "a@b.test", "login-password": "x" }), [
    [401, {}, "Login failed"],
    [401, { error: "Not you." }, "Not you."],
    [403, { pendingVerification: true }, "Login failed"],
    [429, { error: "Slowly." }, "Slowly."],
    [500, "no record", "Login failed"],
  ]);

  await program.click("login-guest");
  await expectTexts("guest", () => program.click("guest-dialog-start"), [
    [503, {}, "Login failed"],
    [403, { error: "No guests today." }, "No guests today."],
  ]);

  await program.click("guest-dialog-register");
  const registration = {
    "register-username": "Bo B",
    "register-email": "bo@corvane.test",
    "register-password": "secret",
    "register-confirm-password": "secret",
  };
  await expectTexts("register", () => submit(program, registration), [
    [409, {}, taken],
    [400, { error: "address already in use" }, taken],
    [400, { error: "Already in use" }, "Already in use"],
    [429, {}, "Too many sign-ups with this email. Try again in an hour."],
    [500, {}, "Registration failed"],
  ]);

  // No answer is prepared this time, so the backend handles the registration itself and the
  // program goes on to the code field that the next rows need.
  await submit(program, registration);
  await page.getByTestId("verify-code").waitFor();
  await expectTexts("register/verify", () => submit(program, { "verify-code": "1" }), [
    [400, {}, "That code is wrong or has expired."],
    [429, {}, "Too many wrong codes. Resend to get a new one."],
    [503, {}, "That code is wrong or has expired."],
  ]);
  await expectTexts("register/resend", () => program.click("verify-resend"), [[429, {}, network]]);

  await program.load("/forgot-password");
  await expectTexts("recovery", () => submit(program, { "forgot-email": "a@b.test" }), [[500, {}, network]]);

  await program.load("/reset-password?userId=u&secret=s");
  const reset = { "reset-password": "secret", "reset-confirm-password": "secret" };
  await expectTexts("recovery/reset", () => submit(program, reset), [
    [400, { error: "Too late." }, "Too late."],
    [500, {}, "Failed to reset password"],
  ]);
  await backend.close();
});
