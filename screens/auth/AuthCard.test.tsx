// @vitest-environment happy-dom
import { act } from "react";
import { MemoryRouter } from "react-router";
import { beforeEach, expect, test, vi } from "vitest";
import { tWithMessages } from "#core/base/locale/messages.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import { setApiOrigin } from "#core/base/registry/apiOrigin.ts";
import { pagePlatform, setPlatform } from "#core/base/registry/platform.ts";
import { setSource } from "#core/base/registry/source.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { currentTourStepKey } from "#core/home/tour/tourState.ts";
import { forgetPersonalState } from "#core/session/onPersonLeaves.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { byTestId, click, press, render, settle, type } from "#design/testing/render.ts";
import type { MainKey } from "#locales/catalogs.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { AuthCard } from "./AuthCard.tsx";
import { ForgotPasswordScreen } from "./ForgotPasswordScreen.tsx";
import { LoginScreen } from "./LoginScreen.tsx";
import { RegisterScreen } from "./RegisterScreen.tsx";
import { ResetPasswordScreen } from "./ResetPasswordScreen.tsx";
import { usePendingVerificationStore } from "./usePendingVerificationStore.ts";

const pending = { userId: "u1", email: "ada@corvane.test" };
const register = vi.fn();
const login = vi.fn();
const verifyEmailCode = vi.fn();
const resendEmailCode = vi.fn();
const resetPassword = vi.fn();
const requestPasswordRecovery = vi.fn();
const startGuestSession = vi.fn();

beforeEach(() => {
  startGuestSession.mockReset();
  register.mockReset().mockResolvedValue({ ok: true, pending });
  verifyEmailCode.mockReset().mockResolvedValue({ ok: false, status: 400, body: "{}" });
  resendEmailCode.mockReset();
  const recovery = { requestPasswordRecovery, resetPassword };
  const auth = { register, login, verifyEmailCode, resendEmailCode, startGuestSession, ...recovery };
  setRepositories({ auth: auth as never });
  usePendingVerificationStore.getState().clear();
});

const fill = (fields: Record<string, string>) => {
  for (const [field, text] of Object.entries(fields)) type(byTestId<HTMLInputElement>(field), text);
};
const submit = (form: string) => act(() => byTestId<HTMLFormElement>(form).requestSubmit());

test("an account is asked for once, with the password that was typed twice, and its code with or without blanks", async () => {
  await showScreen(<AuthCard mode="register" onProvider={() => {}} />);
  submit("register-form");
  fill({ "register-username": "ada", "register-email": pending.email });
  fill({ "register-password": "secret-1", "register-confirm-password": "secret-2" });
  submit("register-form");
  await settle();
  expect(byTestId("auth-error-box").textContent).not.toBe("");
  expect(register).not.toHaveBeenCalled();
  fill({ "register-confirm-password": "secret-1" });
  submit("register-form");
  // The old complaint goes, as the mistake is mended as far as anybody knows.
  expect(document.querySelector("[data-testid=auth-error-box]")).toBeNull();
  submit("register-form");
  await settle();
  expect(register.mock.calls).toEqual([["ada", pending.email, "secret-1"]]);

  fill({ "verify-code": " 123 456\n" });
  submit("verify-email-form");
  await settle();
  expect(verifyEmailCode.mock.calls).toEqual([["u1", "123456"]]);
  expect(byTestId("auth-error-box").textContent).not.toBe("");
});

test.each<[number, string, MainKey, MainKey]>([
  [409, "{}", "register.emailTaken", "verify.wrongCode"],
  [400, '{"error":"This address is registered already"}', "register.emailTaken", "verify.wrongCode"],
  [429, "{}", "verify.registerTooMany", "verify.tooMany"],
  [500, "{}", "register.failed", "verify.wrongCode"],
])("an account and a code that are refused with %i %s say why", async (status, body, account, code) => {
  register.mockResolvedValueOnce({ ok: false, status, body });
  verifyEmailCode.mockResolvedValueOnce({ ok: false, status, body });
  await showScreen(<AuthCard mode="register" onProvider={() => {}} />);
  const password = { "register-password": "secret-1", "register-confirm-password": "secret-1" };
  fill({ "register-username": "ada", "register-email": pending.email, ...password });
  submit("register-form");
  await settle();
  expect(byTestId("auth-error-box").textContent).toBe(tWithMessages("en", account));
  act(() => usePendingVerificationStore.getState().start(pending));
  expect(document.activeElement).toBe(byTestId("verify-code"));
  fill({ "verify-code": "123456" });
  submit("verify-email-form");
  await settle();
  expect(byTestId("auth-error-box").textContent).toBe(tWithMessages("en", code));
});

test("whoever has no network is told so by every form", async () => {
  for (const request of [register, login, verifyEmailCode])
    request.mockReset().mockRejectedValue(new TypeError("offline"));
  const message = tWithMessages("en", "login.networkError");
  const password = { "register-password": "secret-1", "register-confirm-password": "secret-1" };
  for (const [screen, form, fields] of [
    [<LoginScreen key="login" />, "login-form", { "login-email": pending.email, "login-password": " secret 1 " }],
    [
      <RegisterScreen key="register" />,
      "register-form",
      { "register-username": "ada", "register-email": pending.email, ...password },
    ],
    [<LoginScreen key="verify" />, "verify-email-form", { "verify-code": "1234567" }],
  ] as const) {
    if (form === "verify-email-form") usePendingVerificationStore.getState().start(pending);
    document.body.replaceChildren();
    await showScreen(screen);
    fill(fields);
    submit(form);
    await settle();
    expect(byTestId("auth-error-box").textContent, form).toBe(message);
  }
  expect([login.mock.lastCall, verifyEmailCode.mock.lastCall]).toEqual([
    // Blanks around a password are part of it.
    [pending.email, " secret 1 "],
    ["u1", "123456"],
  ]);
});

test("the sign-in doesn't load the window anew, and leads to a new password and to other languages", async () => {
  const shown = await showScreen(<LoginScreen />);
  const sent = new Event("submit", { bubbles: true, cancelable: true });
  act(() => void byTestId("login-form").dispatchEvent(sent));
  expect(sent.defaultPrevented).toBe(true);
  await settle();
  click(byTestId("login-to-forgot"));
  expect(shown.address).toBe("/forgot-password");
  click(byTestId("locale-switcher-trigger"));
  click(byTestId("locale-option-de"));
  await expect.poll(() => useLocaleStore.getState().locale).toBe("de");
  await act(() => useLocaleStore.getState().setLocale("en"));
});

test.each([
  [<LoginScreen key="" />, ["/register"]],
  [<RegisterScreen key="" />, ["/login"]],
  [<ForgotPasswordScreen key="" />, ["/login", "/register"]],
  [<ResetPasswordScreen key="" />, ["/login"]],
])("from each account screen a link leads to the others: %#", async (screen, addresses) => {
  await showScreen(screen);
  const links = Array.from(document.querySelectorAll("a[href^='/']"), (link) => link.getAttribute("href"));
  expect(links).toEqual(addresses);
});

test("both account screens lead to the provider in the system's browser", async () => {
  const start = vi.fn(async () => {});
  vi.stubGlobal("corvane", { oauth: { start } });
  setApiOrigin("https://backend.test");
  setSource("desktop");
  for (const screen of [<LoginScreen key="login" />, <RegisterScreen key="register" />]) {
    document.body.replaceChildren();
    await showScreen(screen);
    click(byTestId("auth-provider-google"));
    await settle();
  }
  const address = expect.stringMatching(/^https:\/\/backend\.test\/.*google/);
  expect(start.mock.calls).toEqual([[address], [address]]);
  vi.unstubAllGlobals();
});

test("a confirmed address isn't asked about again", async () => {
  const navigate = vi.fn();
  setPlatform({ ...pagePlatform, navigate });
  const sessionChanged = vi.spyOn(useAuthStore.getState(), "sessionChanged").mockResolvedValue();
  verifyEmailCode.mockResolvedValue({ ok: true });
  usePendingVerificationStore.getState().start(pending);
  const card = <AuthCard mode="register" onProvider={() => {}} />;
  const shown = render(<MemoryRouter>{card}</MemoryRouter>);
  fill({ "verify-code": "123456" });
  submit("verify-email-form");
  await settle();
  expect([sessionChanged.mock.calls.length, navigate.mock.calls]).toEqual([1, [["/"]]]);
  shown.rerender(null);
  await showScreen(card);
  expect(byTestId<HTMLInputElement>("register-email").value).toBe("");
});

test("a new code that can't go out yet says when it can; another address begins anew", async () => {
  await showScreen(<AuthCard mode="register" onProvider={() => {}} />);
  act(() => usePendingVerificationStore.getState().start(pending));
  resendEmailCode.mockResolvedValueOnce(0).mockResolvedValueOnce(42).mockRejectedValueOnce(new Error("offline"));
  const isTold = (text: MainKey) =>
    expect(byTestId("verify-lede").textContent).toBe(tWithMessages("en", text).replace("{email}", pending.email));
  isTold("verify.sentTo");
  click(byTestId("verify-resend"));
  await settle();
  isTold("verify.resentTo");
  // When another account waits for a code, nothing is left of the wait before.
  act(() => usePendingVerificationStore.getState().start(pending));
  isTold("verify.sentTo");
  click(byTestId("verify-resend"));
  await settle();
  expect(byTestId("verify-lede").textContent).toContain("42");
  click(byTestId("verify-resend"));
  await settle();
  expect(byTestId("auth-error-box").textContent).not.toBe("");
  click(byTestId("verify-start-over"));
  expect(byTestId<HTMLInputElement>("register-email").value).toBe("");
});

test("a new password is set only as it was typed twice, and leads to the sign-in", async () => {
  const refusal = { ok: false, status: 401, body: '{"error":"Used already"}' };
  resetPassword.mockResolvedValueOnce(refusal).mockResolvedValue({ ok: true });
  await showScreen(<AuthCard mode="reset" userId="u1" secret="s" />);
  const send = async (password: string, repeated: string) => {
    fill({ "reset-password": password, "reset-confirm-password": repeated });
    submit("reset-password-fields");
    await settle();
  };
  await send("secret-1", "secret-2");
  expect(byTestId("auth-error-box").textContent).not.toBe("");
  expect(resetPassword).not.toHaveBeenCalled();
  await send("secret-0", "secret-0");
  expect(byTestId("auth-error-box").textContent).toBe("Used already");
  await send("secret-1", "secret-1");
  expect(resetPassword.mock.lastCall).toEqual(["u1", "s", "secret-1"]);
  expect(byTestId("auth-notice").querySelector("a")?.getAttribute("href")).toBe("/login");
});

test("whoever signs in before the address is confirmed is asked for the code, also when they come back", async () => {
  const guest = { label: "Guest", onGuest: () => {} };
  const card = <AuthCard mode="login" onForgot={() => {}} onProvider={() => {}} notice="Cancelled" guest={guest} />;
  const { rerender } = render(<MemoryRouter>{card}</MemoryRouter>);
  expect(byTestId("auth-error-box").textContent).toBe("Cancelled");
  fill({ "login-email": pending.email, "login-password": "secret-1" });
  for (const [body, said] of [
    ['{"error":"Locked until noon"}', "Locked until noon"],
    ["{}", tWithMessages("en", "login.failed")],
    // This answer doesn't say whose code is awaited.
    ['{"pendingVerification":true}', tWithMessages("en", "login.failed")],
    // Only somebody who may come in as soon as the address is confirmed is asked for the code.
    [JSON.stringify({ ...pending, pendingVerification: true }), tWithMessages("en", "login.failed")],
  ] as const) {
    login.mockResolvedValueOnce({ ok: false, status: 401, body });
    submit("login-form");
    await settle();
    expect(byTestId("auth-error-box").textContent).toBe(said);
  }
  const body = JSON.stringify({ ...pending, pendingVerification: true });
  login.mockResolvedValueOnce({ ok: false, status: 403, body });
  submit("login-form");
  await settle();
  expect(byTestId("verify-code")).toBeTruthy();
  rerender(null);
  rerender(<MemoryRouter>{card}</MemoryRouter>);
  expect(byTestId("verify-lede").textContent).toContain(pending.email);
});

test("a forgotten password is asked for by mail, whose link leads to where a new one is set", async () => {
  requestPasswordRecovery.mockRejectedValueOnce(new Error("offline")).mockResolvedValue(undefined);
  // A code that is awaited for another account doesn't stand in the way.
  usePendingVerificationStore.getState().start(pending);
  await showScreen(<ForgotPasswordScreen />);
  fill({ "forgot-email": pending.email });
  submit("forgot-password-form");
  await settle();
  expect(byTestId("auth-error-box").textContent).not.toBe("");
  submit("forgot-password-form");
  await settle();
  expect(byTestId("auth-notice")).toBeTruthy();
  expect(requestPasswordRecovery.mock.lastCall).toEqual([pending.email, expect.stringMatching(/\/reset-password$/)]);

  document.body.replaceChildren();
  resetPassword.mockResolvedValue({ ok: true });
  await showScreen(<ResetPasswordScreen />, "/reset-password?userId=u2&secret=s2");
  fill({ "reset-password": "secret-1", "reset-confirm-password": "secret-1" });
  submit("reset-password-fields");
  await settle();
  expect(resetPassword.mock.lastCall).toEqual(["u2", "s2", "secret-1"]);
});

test("a guest who isn't let in learns why, and is shown around once they are", async () => {
  const platform = installMemoryPlatform();
  vi.spyOn(useAuthStore.getState(), "sessionChanged").mockImplementation(async () => forgetPersonalState());
  startGuestSession.mockResolvedValueOnce({ ok: false, status: 500, body: "{}" }).mockResolvedValue({ ok: true });
  await showScreen(<LoginScreen />);
  click(byTestId("login-guest"));
  press(document.body, "Escape");
  expect(document.querySelector("[data-testid=guest-dialog]")).toBeNull();
  click(byTestId("login-guest"));
  click(byTestId("guest-dialog-start"));
  expect(byTestId("guest-dialog-start").getAttribute("aria-busy")).toBe("true");
  await settle();
  expect([byTestId("auth-error-box").textContent, platform.visited]).toEqual([expect.stringMatching(/./), []]);
  for (const _press of [1, 2]) click(byTestId("guest-dialog-start"));
  await settle();
  expect([currentTourStepKey(), platform.visited]).toEqual(["shelf", ["/"]]);
  expect(startGuestSession).toHaveBeenCalledTimes(2);
});
