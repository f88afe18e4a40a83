import { createHash, randomInt, scrypt } from "node:crypto";
import type { HTTPException } from "hono/http-exception";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Accounts, openAccounts, type PendingVerification, type Session } from "./accounts.ts";
import { openDatabase } from "./database.ts";
import type { Mail } from "./mail.ts";

vi.mock("node:crypto", async (original) => {
  const crypto = await original<typeof import("node:crypto")>();
  const { withCheapHashes } = await import("./testing/cheapHashes.ts");
  return { ...withCheapHashes(crypto), randomInt: vi.fn(crypto.randomInt) };
});

const ANNA = "anna@corvane.test";
const MINUTE = 60_000;
const PAGE = "http://127.0.0.1/reset-password";

let mails: Mail[];
let accounts: Accounts;
beforeEach(() => {
  vi.useFakeTimers({ toFake: ["Date"] });
  mails = [];
  accounts = openAccounts(openDatabase(), (mail) => mails.push(mail));
});
afterEach(() => void vi.useRealTimers());

const passMinutes = (minutes: number) => vi.setSystemTime(Date.now() + minutes * MINUTE);
const lastCode = () => mails.at(-1)?.code ?? "";

/** The status that an attempt is answered with: 200 if it isn't refused. */
async function outcome(attempt: () => unknown): Promise<number> {
  try {
    await attempt();
    return 200;
  } catch (error) {
    return (error as HTTPException).status;
  }
}

async function confirmed(address: string, password: string): Promise<Session> {
  const { userId } = await accounts.register("Anna", address, password);
  return accounts.verifyCode(userId, lastCode());
}

test("of two sign-ups with an address the later one counts, and its code for a quarter of an hour", async () => {
  vi.mocked(randomInt).mockReturnValueOnce(7 as never);
  const first = await accounts.register("Anna", ANNA, "first password");
  expect(lastCode()).toBe("000007");
  const { userId } = await accounts.register("Anna", ANNA, "second password");
  const pending = (await accounts.signIn(` ${ANNA.toUpperCase()}`, "second password")) as PendingVerification;
  expect(pending).toEqual({ pendingVerification: true, userId, email: ANNA });
  expect(await outcome(() => accounts.signIn(ANNA, "first password"))).toBe(401);
  passMinutes(15);
  expect(await outcome(() => accounts.verifyCode(userId, lastCode()))).toBe(400);
  const [code, otherCode] = [userId, first.userId].map((id) => {
    accounts.resendCode(id);
    return lastCode();
  }) as [string, string];
  passMinutes(14);
  expect(accounts.verifyCode(userId, code).userId).toBe(userId);
  // Nothing is left of the other registration.
  expect(await outcome(() => accounts.verifyCode(first.userId, otherCode))).toBe(400);
});

test("a sign-up that is still on its way when its address is confirmed takes it from nobody", async () => {
  const { userId } = await accounts.register("Anna", ANNA, "first password");
  const code = lastCode();
  const late = accounts.register("Anna", ANNA, "late password");
  accounts.verifyCode(userId, code);
  const { userId: lateId } = await late;
  expect(await outcome(() => accounts.verifyCode(lateId, lastCode()))).toBe(409);
  expect(await accounts.signIn(ANNA, "first password")).toMatchObject({ userId });
});

test.each<[string, number, number, () => unknown]>([
  ["sign-ups with an address", 5, 60, () => accounts.register("Anna", "new@corvane.test", "secret")],
  ["wrong passwords", 10, 15, () => accounts.signIn(ANNA, "guess")],
  ["wrong passwords for a provider", 10, 15, () => accounts.vouch("google", ANNA, "guess!")],
])("after too many %s there is a pause, and no longer one", async (_what, count, minutes, attempt) => {
  await confirmed(ANNA, "secret");
  await accounts.vouch("google", ANNA, "secret");
  const refusals = async () => {
    const statuses = [];
    for (let time = 0; time <= count; time++) statuses.push(await outcome(attempt));
    return statuses.map((status) => status === 429);
  };
  passMinutes(60);
  const expected = [...Array(count).fill(false), true];
  expect(await refusals()).toEqual(expected);
  passMinutes(minutes);
  expect(await refusals()).toEqual(expected);
});

test("nobody's mailbox is filled with reset links", async () => {
  await confirmed(ANNA, "secret");
  mails.length = 0;
  for (let time = 0; time < 9; time++) accounts.requestReset(` ${ANNA.toUpperCase()} `, PAGE);
  expect(mails).toHaveLength(5);
});

test("the page for a new password opens for an hour", async () => {
  await confirmed(ANNA, "secret");
  accounts.requestReset(ANNA, PAGE);
  const { userId = "", secret = "" } = Object.fromEntries(new URL(mails.at(-1)!.link!).searchParams);
  passMinutes(59);
  expect(accounts.canReset(userId, secret)).toBe(true);
  passMinutes(1);
  expect(accounts.canReset(userId, secret)).toBe(false);
});

test("a password has six characters wherever one is chosen, and an account has an address", async () => {
  await confirmed(ANNA, "secret");
  const choose = async (password: string) => {
    accounts.requestReset(ANNA, PAGE);
    const { userId = "", secret = "" } = Object.fromEntries(new URL(mails.at(-1)!.link!).searchParams);
    return [
      await outcome(() => accounts.register("Ben", "ben@corvane.test", password)),
      await outcome(() => accounts.vouch("google", "eva@corvane.test", password)),
      await outcome(() => accounts.resetPassword(userId, secret, password)),
    ];
  };
  expect(await choose("short")).toEqual([400, 400, 400]);
  expect(await choose("longer")).toEqual([200, 200, 200]);
  for (const address of ["ben", "ben @corvane.test", "ben@"]) {
    expect(await outcome(() => accounts.register("Ben", address, "longer"))).toBe(400);
  }
});

test("a provider's link is good for ten minutes, also for a program that proves more than it has to", async () => {
  const late = await accounts.vouch("google", ANNA, "secret");
  passMinutes(10);
  expect(await outcome(() => accounts.exchange(late.userId, late.secret, null))).toBe(401);
  const { userId, secret } = await accounts.vouch("google", ANNA, "secret");
  passMinutes(9);
  expect(accounts.exchange(userId, secret, "verifier")).toMatchObject({ userId, newAccount: false });
});

test("a provider's first link, too, is good only for the program that has asked for it", async () => {
  const challenge = createHash("sha256").update("verifier").digest("hex");
  const { userId, secret } = await accounts.vouch("google", ANNA, "secret", challenge);
  expect(await outcome(() => accounts.exchange(userId, secret, null))).toBe(401);
  expect(accounts.exchange(userId, secret, "verifier")).toMatchObject({ userId, newAccount: true });
});

test("each way to sign in with an address opens an account of its own", async () => {
  const { userId } = await confirmed(ANNA, "secret");
  const google = await accounts.vouch("google", ANNA, "another");
  expect(google.userId).not.toBe(userId);
  expect(await outcome(() => accounts.signIn(ANNA, "another"))).toBe(401);
  expect(await accounts.signIn(ANNA, "secret")).toMatchObject({ userId });
  // Only wrong passwords are counted, so a right one works any number of times.
  for (let time = 1; time <= 11; time++) {
    expect((await accounts.vouch("google", ANNA, "another")).userId).toBe(google.userId);
  }
});

test("how long a refusal takes doesn't tell whether an address has an account", async () => {
  await confirmed(ANNA, "secret");
  const work = async (address: string) => {
    vi.mocked(scrypt).mockClear();
    expect(await outcome(() => accounts.signIn(address, "guess"))).toBe(401);
    return vi.mocked(scrypt).mock.calls.map(([, , length, cost]) => [length, cost]);
  };
  expect(await work("nobody@corvane.test")).toEqual(await work(ANNA));
});
