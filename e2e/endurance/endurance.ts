import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { parseArgs } from "node:util";
import { PATIENCE_MS } from "#core/data/mirror/answerInTime.ts";
import { createAccount, type TestAccount } from "#core/data/outbox/testing/testAccount.ts";
import type { LoggedRequest } from "../../local-backend/Control.ts";
import { Computer, Killed } from "./Computer.ts";
import { haveCrossed } from "./crossings.ts";
import { FIELDS, type Kind, type Row, type Values } from "./kinds.ts";
import { keyOf, Thing } from "./Thing.ts";

/**
 * npm run endurance -- --rounds=200 --minutes=10 --seed=N --verbose
 *
 * Rounds of random writes on two computers of the same people, each on a bad line of its own, with kills of the program and
 * changes of person. After each, the account and both computers must agree record by record, with everything in them that was
 * written, once. Ends at the first fault.
 */
const { values: options } = parseArgs({
  options: {
    rounds: { type: "string", default: "200" },
    minutes: { type: "string", default: "30" },
    seed: { type: "string", default: String(Date.now() % 100_000) },
    verbose: { type: "boolean", default: false },
  },
});

const MAX_WRITES = 20;
const SETTLE_PATIENCE_MS = 20_000;
const LONGEST_DELAY_MS = 500;
const CREATED: Kind[] = ["bookmark", "note", "ink", "chapter", "word"];

let state = Number(options.seed) || 1;
/** A whole number below `limit`. */
function random(limit: number): number {
  state = (state * 48_271) % 2_147_483_647;
  return state % limit;
}
const pick = <Item>(items: readonly Item[]): Item => items[random(items.length)] as Item;

interface Person {
  name: string;
  account: TestAccount;
  things: Thing[];
}

const folder = mkdtempSync(join(tmpdir(), "corvane-endurance-"));
const computers = [await Computer.install("laptop", folder), await Computer.install("desktop", folder)];
const totals = { writes: 0, kills: 0, "changes of person": 0, "crossed writes": 0 };
let names = 0;
/** What has gone over each line in this round. */
const traffic = new Map<Computer, LoggedRequest[]>();
/** Who sits at each computer. */
const atComputer = new Map<Computer, Person>();
/** Books that somebody has deleted, or tried to. */
const goneBooks: string[] = [];
/**
 * The records that aren't checked any more: notes that two computers have made two, and what was in books that are
 * gone.
 */
const ignored = new Set<string>();

const badWeather = [
  ({ control }: Computer) => control.setOutage("refuse"),
  ({ control }: Computer) => control.setOutage("drop"),
  ({ control }: Computer) =>
    control.answerNext({ path: "*", delayMs: random(LONGEST_DELAY_MS), times: 1 + random(10) }),
  ({ control }: Computer) => control.answerNext({ path: "*", lose: true, times: 1 + random(6) }),
  ({ control }: Computer) =>
    control.answerNext({ path: "*", status: pick([429, 500, 502, 503, 504]), times: 1 + random(6) }),
  ({ control }: Computer) => control.setOutage(null),
];
/** From now on, something that doesn't know the account answers in place of the backend, for the rest of the round. */
const refusal = ({ control }: Computer) =>
  control.answerNext({ path: "*", status: pick([403, 404]), times: Number.POSITIVE_INFINITY });
/** An answer comes later than a first try waits. */
const silence = ({ control }: Computer) => control.answerNext({ path: "*", delayMs: PATIENCE_MS + 1000 });

const log = (...words: unknown[]) => options.verbose && console.log(...words);

function valuesFor(kind: Kind): Values {
  const fields: Record<string, readonly string[]> = FIELDS[kind];
  // None of the texts is part of another, as a longer text may stand for a shorter one.
  const anyOf = (choices: readonly string[]) => (choices.length > 0 ? pick(choices) : String(10 + random(50)));
  return Object.fromEntries(Object.entries(fields).map(([field, choices]) => [field, anyOf(choices)]));
}

async function writeSomething(computer: Computer, { things }: Person): Promise<void> {
  totals.writes++;
  const free = things.filter(
    (thing) => thing.isThereFor(computer) && !ignored.has(keyOf(thing)) && !thing.busy.has(computer),
  );
  if (random(3) === 0 || free.length === 0) return create(computer, things);
  // Records that the other computer has just written, which this one hasn't seen.
  const contested = free.filter((thing) => thing.isWrittenByOthersThan(computer));
  const thing = pick(contested.length > 0 && random(2) === 0 ? contested : free);
  const { kind, bookId, name } = thing;
  const id = thing.ids.get(computer);
  const values = valuesFor(kind);
  const fields = Object.keys(values);
  const choice = random(4);
  // The first books stay, so that there always is one.
  const isRemovable = CREATED.includes(kind) || (kind === "book" && name.startsWith("n"));
  if (isRemovable && (choice === 0 || fields.length === 0)) {
    log(computer.name, "removes", keyOf(thing));
    if (kind === "book") goneBooks.push(id!);
    return thing.write(computer, null, () => computer.call(`remove.${kind}`, id, bookId));
  }
  if (kind === "word" && choice === 1) return thing.grade(computer, () => computer.call("grade", id));
  const field = pick(fields);
  const value = values[field]!;
  log(computer.name, "changes", keyOf(thing), field, value);
  return thing.write(computer, { [field]: value }, () =>
    computer.call(`change.${kind}.${field}`, id, value, bookId, name),
  );
}

function create(computer: Computer, things: Thing[]): Promise<void> {
  const books = things.filter((thing) => thing.kind === "book" && thing.isThereFor(computer));
  const isBook = random(15) === 0;
  const bookId = isBook ? "" : pick(books).ids.get(computer)!;
  const thing = new Thing(isBook ? "book" : pick(CREATED), bookId, `n${++names}`);
  const { kind, name } = thing;
  const values = valuesFor(kind);
  things.push(thing);
  log(computer.name, "creates", keyOf(thing), values);
  return thing.write(computer, values, () => computer.call(`create.${kind}`, bookId, name, values));
}

/** Opens all books: from then on the computer knows what the other one did, as far as that has arrived. */
async function look(computer: Computer, person: Person): Promise<Row[]> {
  log(computer.name, "looks");
  try {
    const rows = await computer.call<Row[]>("look");
    // Somebody else may have sat down at the computer meanwhile.
    if (atComputer.get(computer) === person) learnIds(computer, person.things, rows);
    return rows;
  } finally {
    for (const thing of person.things) thing.noteLook(computer);
  }
}

function learnIds(computer: Computer, things: Thing[], rows: Row[]): void {
  addSingles(things, rows);
  const ids = new Map(rows.map((row) => [keyOf(row), row.id]));
  for (const thing of things) {
    const id = ids.get(keyOf(thing));
    if (id !== undefined) thing.learnId(computer, id);
  }
}

/** Adds the records that come with each book. */
function addSingles(things: Thing[], rows: Row[]): void {
  const known = new Set(things.map(keyOf));
  for (const row of rows) {
    if (!["place", "settings", "preferences"].includes(row.kind) || known.has(keyOf(row))) continue;
    const none = Object.keys(FIELDS[row.kind]).map((field) => [field, ""]);
    things.push(new Thing(row.kind, row.bookId, row.name, Object.fromEntries(none)));
  }
}

async function kill(computer: Computer): Promise<void> {
  log(computer.name, "is killed");
  await sleep(random(60));
  await computer.kill();
  totals.kills++;
  for (const { busy } of people.flatMap(({ things }) => things)) busy.delete(computer);
}

/** Lets people write at the computer. Whoever sits down at it may leave before everything was sent. */
async function useComputer(computer: Computer, first: Person): Promise<Person[]> {
  let person = first;
  const users = [person];
  const writes = 1 + random(MAX_WRITES);
  const killAfter = random(3) === 0 ? random(writes) : -1;
  const running: Promise<unknown>[] = [];
  for (let count = 0; count < writes; count++) {
    if (random(30) === 0) {
      person = people.find((other) => other !== person)!;
      users.push(person);
      await changePerson(computer, person);
    }
    if (random(3) === 0) await pick(badWeather)(computer);
    if (random(60) === 0) refusal(computer);
    if (killAfter < 0 && random(40) === 0) silence(computer);
    const deed = random(12) === 0 ? look(computer, person) : writeSomething(computer, person);
    const done = deed.catch((error) => {
      if (!(error instanceof Killed)) log(computer.name, String(error));
    });
    running.push(done);
    if (random(2) === 0) await done;
    if (count === killAfter) {
      await kill(computer);
      await computer.start(person.account);
      await sitDown(computer, person);
    }
  }
  await Promise.all(running);
  // The connection is cut before it becomes good again: otherwise a refusal could be confirmed by a backend that knows
  // the account, and would be believed.
  await computer.control.setOutage("drop");
  await calm(computer);
  return users;
}

async function changePerson(computer: Computer, next: Person): Promise<void> {
  log(computer.name, `is ${next.name}'s now`);
  totals["changes of person"]++;
  await computer.call("signOut");
  await sitDown(computer, next);
}

/** Signs a person in and looks at everything, since nobody changes what they haven't seen. */
async function sitDown(computer: Computer, person: Person): Promise<void> {
  atComputer.set(computer, person);
  await computer.call("signIn", person.account);
  forgetIds(computer);
  await look(computer, person).catch(() => {});
}

function forgetIds(computer: Computer): void {
  for (const { kind, ids } of people.flatMap(({ things }) => things)) {
    if (CREATED.includes(kind)) ids.delete(computer);
  }
}

/** Makes the computer's connection good again. */
async function calm(computer: Computer): Promise<void> {
  const { control } = computer;
  traffic.set(computer, [...(traffic.get(computer) ?? []), ...control.requests]);
  await control.reset();
}

/** Waits until the computer has sent everything. */
async function settle(computer: Computer): Promise<void> {
  for (const patience = Date.now() + SETTLE_PATIENCE_MS; ; await sleep(20)) {
    await computer.call("drain");
    const unsent = await computer.call<object[]>("unsent");
    // Writes in a book that the other computer has deleted are tried for a while, and can't arrive.
    const lost = people.flatMap(({ things }) => things).filter(({ bookId }) => goneBooks.includes(bookId));
    const lostIds = [...goneBooks, ...lost.flatMap(({ formerIds }) => [...formerIds])].filter(Boolean);
    const isHopeless = (entry: string) => lostIds.some((id) => entry.includes(id));
    const left = unsent.map((entry) => JSON.stringify(entry)).filter((entry) => !isHopeless(entry));
    if (left.length === 0) return;
    if (Date.now() > patience) throw new Error(`the ${computer.name} can't send ${left}`);
  }
}

const textOf = (row: Row) => `${keyOf(row)}: ${JSON.stringify([row.values, row.id])}`;

function differences(side: string, there: Row[], here: Row[]): string[] {
  const [theirs, ours] = [there.map(textOf), here.map(textOf)];
  return [
    ...theirs.filter((row) => !ours.includes(row)).map((row) => `missing on the ${side}: ${row}`),
    ...ours.filter((row) => !theirs.includes(row)).map((row) => `only on the ${side}: ${row}`),
  ];
}

async function findFaults(person: Person): Promise<string[]> {
  const { account: signedIn, things } = person;
  for (const computer of computers) {
    atComputer.set(computer, person);
    await computer.call("signIn", signedIn);
    await settle(computer);
  }
  for (const computer of computers) await calm(computer);
  const account = await computers[0]!.call<Row[]>("lookAtAccount");
  const faults: string[] = [];
  for (const computer of computers) {
    faults.push(...differences(computer.name, account, await look(computer, person)));
    faults.push(...differences(`${computer.name}, offline`, account, await computer.call("lookOffline")));
  }
  addSingles(things, account);
  const found = Map.groupBy(account, keyOf);
  const bookIds = new Set(["", ...account.filter(({ kind }) => kind === "book").map(({ id }) => id)]);
  // Everything that belongs to a book goes with it.
  for (const thing of things) if (!bookIds.has(thing.bookId)) ignored.add(keyOf(thing));
  for (const thing of things.filter((thing) => !ignored.has(keyOf(thing)))) {
    const rows = found.get(keyOf(thing)) ?? [];
    found.delete(keyOf(thing));
    const faultsOfThing = thing.settle(rows);
    // Chapters are made and deleted, but never changed.
    const id = thing.kind === "chapter" ? thing.bookId : rows[0]?.id || thing.bookId;
    const hasCrossed = haveCrossed(thing.kind, id, [...traffic.values()]);
    if (!hasCrossed) faults.push(...faultsOfThing.map((fault) => `${keyOf(thing)} ${fault}`));
    else totals["crossed writes"] += faultsOfThing.length;
    // From now on the two records can't be told apart.
    if (rows.length > 1) ignored.add(keyOf(thing));
  }
  for (const key of ignored) found.delete(key);
  for (const key of found.keys()) faults.push(`nobody wrote ${key}`);
  return faults;
}

async function playRound(): Promise<string[]> {
  const person = pick(people);
  for (const computer of computers) await sitDown(computer, person);
  traffic.clear();
  const users = await Promise.all(computers.map((computer) => useComputer(computer, person)));
  const faults: string[] = [];
  for (const user of new Set(users.flat())) faults.push(...(await findFaults(user)));
  return faults;
}

async function createPerson(name: string): Promise<Person> {
  const [first] = computers as [Computer, Computer];
  const person: Person = { name, account: await createAccount(first.origin), things: [] };
  await first.call("signIn", person.account);
  for (const title of ["1", "2"]) {
    await first.call("create.book", "", name + title, { title });
    person.things.push(new Thing("book", "", name + title, { title }));
  }
  for (const computer of computers) await sitDown(computer, person);
  return person;
}

for (const computer of computers) await computer.start(await createAccount(computer.origin));
const people: Person[] = [];
for (const name of ["Anna", "Ben"]) people.push(await createPerson(name));
const startedAt = Date.now();
let faults: string[] = [];
let round = 0;
while (
  faults.length === 0 &&
  round < Number(options.rounds) &&
  Date.now() - startedAt < Number(options.minutes) * 60_000
) {
  round++;
  log("round", round);
  faults = await playRound().catch((error) => [String(error?.stack ?? error)]);
}
const counts = Object.entries(totals).map(([name, count]) => `${count} ${name}`);
const seconds = Math.round((Date.now() - startedAt) / 1000);
console.log(`${round} rounds in ${seconds} s (seed ${options.seed}): ${counts.join(", ")}, ${faults.length} faults`);
for (const fault of faults) console.log(`  ${fault}`);
for (const computer of computers) await computer.remove();
rmSync(folder, { recursive: true, force: true });
process.exit(faults.length > 0 ? 1 : 0);
