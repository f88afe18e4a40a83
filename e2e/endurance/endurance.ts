import { type ChildProcess, fork } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { parseArgs } from "node:util";
import { createAccount, type TestAccount } from "#core/data/outbox/testing/testAccount.ts";
import { startLocalBackend } from "../../local-backend/startLocalBackend.ts";
import type { Kind, Row } from "./dataProgram.ts";

/**
 * npm run endurance -- --rounds=200 --minutes=10 --seed=N
 *
 * Rounds of random writes on a bad line, with kills of the program and changes of account. After each, backend and
 * mirror must agree row by row, with everything in them that was written, once. Ends at the first fault.
 */
const { values: options } = parseArgs({
  options: {
    rounds: { type: "string", default: "200" },
    minutes: { type: "string", default: "30" },
    seed: { type: "string", default: String(Date.now() % 100_000) },
  },
});

const MAX_WRITES = 15;
const SETTLE_PATIENCE_MS = 60_000;
/** What a killed program had sent may arrive that much later. */
const LAST_ARRIVAL_MS = 600;
const CREATED: Kind[] = ["bookmark", "note", "ink", "chapter", "word"];

let state = Number(options.seed) || 1;
/** A whole number below `limit`. */
function random(limit: number): number {
  state = (state * 48_271) % 2_147_483_647;
  return state % limit;
}
const pick = <Item>(items: readonly Item[]): Item => items[random(items.length)] as Item;

/** What a record may be once everything has arrived. A write cut off by a kill leaves two answers; null stands for gone. */
interface Expected {
  kind: Kind;
  bookId: string;
  name: string;
  id: string | undefined;
  values: Set<string | null>;
  grades: { min: number; max: number };
  /** A write is under way, or the id was lost with the program that knew it. */
  isBusy: boolean;
}

interface Reader {
  account: TestAccount;
  bookIds: string[];
  records: Expected[];
}

class Killed extends Error {}

class DataProgram {
  readonly #settings: object;
  readonly #calls = new Map<number, PromiseWithResolvers<unknown>>();
  #process: ChildProcess | undefined;
  #lastCall = 0;

  constructor(settings: object) {
    this.#settings = settings;
  }

  get runs(): boolean {
    return this.#process !== undefined;
  }

  async start(account: TestAccount): Promise<void> {
    const child = fork(join(import.meta.dirname, "dataProgram.ts"), [JSON.stringify(this.#settings)]);
    this.#process = child;
    const isUp = Promise.withResolvers<unknown>();
    this.#calls.set(0, isUp);
    child.on("message", ({ number, result, error }: { number: number; result?: unknown; error?: string }) => {
      const call = this.#calls.get(number);
      this.#calls.delete(number);
      if (error) call?.reject(new Error(error));
      else call?.resolve(result);
    });
    child.once("exit", () => {
      this.#process = undefined;
      for (const call of this.#calls.values()) call.reject(new Killed());
      this.#calls.clear();
    });
    await isUp.promise;
    await this.call("signIn", account);
  }

  /** `command` is a path of names, as in "create.note". */
  async call<Result>(command: string, ...args: unknown[]): Promise<Result> {
    if (!this.#process) throw new Killed();
    const number = ++this.#lastCall;
    const call = Promise.withResolvers<unknown>();
    this.#calls.set(number, call);
    this.#process.send({ number, path: command.split("."), args });
    return (await call.promise) as Result;
  }

  async kill(): Promise<void> {
    const child = this.#process;
    if (!child) return;
    const ended = new Promise((resolve) => child.once("exit", resolve));
    child.kill("SIGKILL");
    await ended;
  }
}

const backend = await startLocalBackend({ control: 0 });
const control = backend.control!;
const folder = mkdtempSync(join(tmpdir(), "corvane-endurance-"));
const program = new DataProgram({ databasePath: join(folder, "corvane.db"), origin: backend.origin });
const totals = { writes: 0, kills: 0, "changes of account": 0 };
let names = 0;

const badWeather = [
  () => control.setOutage("refuse"),
  () => control.setOutage("drop"),
  () => control.answerNext({ path: "*", delayMs: random(LAST_ARRIVAL_MS), times: 1 + random(10) }),
  () => control.answerNext({ path: "*", lose: true, times: 1 + random(6) }),
  () => control.answerNext({ path: "*", status: pick([429, 500, 502, 503, 504]), times: 1 + random(6) }),
  () => control.setOutage(null),
];
/** Longer than a first try waits. */
const silence = () => control.answerNext({ path: "*", delayMs: 3000 + random(1500) });

/** Notes what a write makes of a record, whether it is answered or cut off. */
async function write(
  record: Expected,
  value: string | null,
  send: () => Promise<string | undefined | null>,
): Promise<void> {
  record.isBusy = true;
  record.values.add(value);
  totals.writes++;
  const id = await send();
  if (id) record.id = id;
  record.values = new Set([value]);
  record.isBusy = false;
}

async function writeSomething({ bookIds, records }: Reader): Promise<void> {
  const value = String(1 + random(50));
  const record = random(3) > 0 ? pick(records) : undefined;
  if (!record || record.isBusy || record.values.has(null)) {
    const [kind, bookId, name] = [pick(CREATED), pick(bookIds), `n${++names}`];
    const grades = { min: 0, max: 0 };
    const created: Expected = { kind, bookId, name, id: undefined, values: new Set([null]), grades, isBusy: true };
    records.push(created);
    return write(created, kind === "bookmark" ? "" : value, () => program.call(`create.${kind}`, bookId, name, value));
  }
  const { kind, id, bookId, name, grades } = record;
  const isCreated = CREATED.includes(kind);
  const choice = random(4);
  if (isCreated && (choice === 0 || kind === "bookmark")) {
    return write(record, null, () => program.call(`remove.${kind}`, id, bookId));
  }
  if (kind === "word" && choice === 1) {
    record.isBusy = true;
    grades.max++;
    totals.writes++;
    await program.call("grade", id);
    grades.min++;
    record.isBusy = false;
    return;
  }
  await write(record, value, async () => {
    const newId = await program.call(`change.${kind}`, id, bookId, name, value);
    return kind === "chapter" ? (newId as string) : undefined;
  });
}

/** Sends what waits. */
async function settle(): Promise<void> {
  for (const patience = Date.now() + SETTLE_PATIENCE_MS; ; await sleep(20)) {
    await program.call("drain");
    if ((await program.call<number>("unsent")) === 0) return;
    if (Date.now() > patience) throw new Error("the outbox doesn't empty");
  }
}

const keyOf = ({ kind, bookId, name }: Row | Expected) => `${kind} ${name} of ${bookId}`;
const textOf = (row: Row) => `${keyOf(row)}: ${row.value} (${row.id})`;

function findFaults(records: Expected[], atBackend: Row[], inMirror: Row[]): string[] {
  const faults: string[] = [];
  const [there, here] = [atBackend.map(textOf), inMirror.map(textOf)];
  for (const row of there) if (!here.includes(row)) faults.push(`only at the backend: ${row}`);
  for (const row of here) if (!there.includes(row)) faults.push(`only in the mirror: ${row}`);
  const found = Map.groupBy(atBackend, keyOf);
  for (const record of records) {
    const rows = found.get(keyOf(record)) ?? [];
    found.delete(keyOf(record));
    const [row] = rows;
    if (rows.length > 1) faults.push(`there twice: ${keyOf(record)}`);
    if (!record.values.has(row?.value ?? null)) {
      faults.push(
        `${keyOf(record)} is ${row?.value ?? "gone"} instead of ${[...record.values].map((value) => value ?? "gone").join(" or ")}`,
      );
    }
    const { min, max } = record.grades;
    const grades = row?.grades ?? min;
    if (grades < min || grades > max) faults.push(`${keyOf(record)} has ${grades} grades instead of ${min} to ${max}`);
    Object.assign(record, { id: row?.id, values: new Set([row?.value ?? null]), isBusy: false });
    record.grades = { min: grades, max: grades };
  }
  for (const key of found.keys()) faults.push(`nobody wrote ${key}`);
  return faults;
}

async function playRound(reader: Reader): Promise<string[]> {
  let isKilled = false;
  const writes = 1 + random(MAX_WRITES);
  const killAfter = random(3) === 0 ? random(writes) : -1;
  const running: Promise<void>[] = [];
  for (let count = 0; count < writes; count++) {
    if (random(3) === 0) await pick(badWeather)();
    if (killAfter < 0 && random(40) === 0) silence();
    if (!program.runs) await program.start(reader.account);
    const done = writeSomething(reader).catch((error) => {
      if (!(error instanceof Killed)) throw error;
    });
    running.push(done);
    if (random(2) === 0) await done;
    if (count === killAfter) {
      await sleep(random(60));
      await program.kill();
      totals.kills++;
      // A backend that carried out an old write after the next run's newer one would be another story.
      await sleep(2 * LAST_ARRIVAL_MS);
      isKilled = true;
      // Temporary ids mean nothing to the next run: its screens learn them from the lists.
      for (const record of reader.records) record.isBusy = true;
    }
  }
  await Promise.all(running);
  await control.reset();
  if (!program.runs) await program.start(reader.account);
  await settle();
  if (isKilled) await program.call("openBooks", reader.bookIds);
  const sides = ["backendRows", "mirrorRows"].map((side) => program.call<Row[]>(side, reader.bookIds));
  const [atBackend = [], inMirror = []] = await Promise.all(sides);
  return findFaults(reader.records, atBackend, inMirror);
}

async function signInReader(reader: Reader): Promise<void> {
  await program.call("signIn", reader.account);
  await program.call("openBooks", reader.bookIds);
}

const readers: Reader[] = [];
for (const name of ["Anna", "Ben"]) {
  const account = await createAccount(backend.origin);
  if (!program.runs) await program.start(account);
  await program.call("signIn", account);
  const bookIds = [
    await program.call<string>("uploadBook", `${name} 1`),
    await program.call<string>("uploadBook", `${name} 2`),
  ];
  const single = (kind: Kind, bookId: string): Expected => ({
    kind,
    bookId,
    name: "",
    id: "",
    values: new Set([""]),
    grades: { min: 0, max: 0 },
    isBusy: false,
  });
  const ofBooks = bookIds.flatMap((bookId) => [single("place", bookId), single("settings", bookId)]);
  readers.push({ account, bookIds, records: [...ofBooks, single("preferences", "")] });
}

let reader = readers[0]!;
await signInReader(reader);
const startedAt = Date.now();
let faults: string[] = [];
let round = 0;
while (
  faults.length === 0 &&
  round < Number(options.rounds) &&
  Date.now() - startedAt < Number(options.minutes) * 60_000
) {
  round++;
  faults = await playRound(reader).catch((error) => [String(error?.stack ?? error)]);
  if (random(8) === 0 && faults.length === 0) {
    await program.call("signOut");
    reader = readers.find((other) => other !== reader)!;
    await signInReader(reader);
    totals["changes of account"]++;
  }
}
const counts = Object.entries(totals).map(([name, count]) => `${count} ${name}`);
const seconds = Math.round((Date.now() - startedAt) / 1000);
console.log(`${round} rounds in ${seconds} s (seed ${options.seed}): ${counts.join(", ")}, ${faults.length} faults`);
for (const fault of faults) console.log(`  ${fault}`);
await program.kill();
await backend.close();
rmSync(folder, { recursive: true, force: true });
process.exit(faults.length > 0 ? 1 : 0);
