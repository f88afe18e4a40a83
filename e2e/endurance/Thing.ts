import type { Computer } from "./Computer.ts";
import { BOTH, type Kind, type Row, type Values } from "./kinds.ts";

/** A change of one field, or of whether the record is there at all (null means that it isn't). */
interface Write {
  by: Computer;
  field: string;
  value: string | null;
  /** False while the write is under way, and for good when it was cut off or refused. */
  isDone: boolean;
  /** The computers that may have seen the write since: when they replace it, they do so knowingly. */
  seenBy: Set<Computer>;
}

const ITSELF = "";

/** A record that somebody wrote, and what may have become of it by the end of a round. */
export class Thing {
  readonly kind: Kind;
  readonly bookId: string;
  readonly name: string;
  /** What all sides agreed on after the last round; undefined while it isn't there. */
  values: Values | undefined;
  grades = { min: 0, max: 0 };
  /** The record's id on each computer, as far as it is known there. */
  readonly ids = new Map<Computer, string>();
  /** All ids that the record has ever had. */
  readonly formerIds = new Set<string>();
  /** The computers that are writing to it at this moment. */
  readonly busy = new Set<Computer>();
  #writes: Write[] = [];

  constructor(kind: Kind, bookId: string, name: string, values?: Values) {
    this.kind = kind;
    this.bookId = bookId;
    this.name = name;
    this.values = values;
  }

  isWrittenByOthersThan(computer: Computer): boolean {
    return this.#writes.some(({ by }) => by !== computer);
  }

  /** Whether the record is there, as far as the computer knows. */
  isThereFor(computer: Computer): boolean {
    const isRemoved = this.#writes.some(
      ({ by, field, value }) => by === computer && field === ITSELF && value === null,
    );
    return this.ids.has(computer) && !isRemoved;
  }

  /** Notes a write from its beginning on, so that one that is cut off is known, too. Null removes the record. */
  async write(by: Computer, changes: Values | null, send: () => Promise<unknown>): Promise<void> {
    this.busy.add(by);
    const isChange = changes && (this.values || this.#writes.length > 0);
    const fields = Object.entries(changes ?? {});
    const all = isChange ? fields : [[ITSELF, changes && "there"] as const, ...fields];
    const writes = all.map(([field, value]): Write => ({ by, field, value, isDone: false, seenBy: new Set() }));
    this.#writes.push(...writes);
    const id = await send();
    if (typeof id === "string") this.learnId(by, id);
    for (const write of writes) write.isDone = true;
    this.busy.delete(by);
  }

  /** Notes a review of a word. Each one counts, whoever gives it. */
  async grade(by: Computer, send: () => Promise<unknown>): Promise<void> {
    this.grades.max++;
    await this.write(by, { grade: "know" }, send);
    this.grades.min++;
  }

  learnId(computer: Computer, id: string): void {
    this.ids.set(computer, id);
    this.formerIds.add(id);
  }

  noteLook(computer: Computer): void {
    for (const write of this.#writes) if (write.by !== computer) write.seenBy.add(computer);
  }

  /**
   * Gives what is wrong with the record in the account at the end of a round. What is there now is what the next round
   * begins with.
   */
  settle(rows: readonly Row[]): string[] {
    const faults = [
      ...this.#faultsOfNumber(rows.length),
      ...rows.flatMap((row) => this.#faultsOf(row, rows.length > 1)),
    ];
    faults.push(...this.#lostTexts(rows));
    this.values = rows[0]?.values;
    this.grades = { min: rows[0]?.grades ?? 0, max: rows[0]?.grades ?? 0 };
    this.#writes = [];
    if (rows.length === 0) this.ids.clear();
    return faults;
  }

  #faultsOfNumber(count: number): string[] {
    const existence = this.#outcomes(ITSELF, this.values ? "there" : null);
    const removers = this.#removers();
    // When one computer removes the record and another changes it, both outcomes are right, as long as all see the
    // same.
    const isContested = this.#writes.some(
      ({ by, field }) => field !== ITSELF && [...removers].some((remover) => remover !== by),
    );
    if (count === 0 && !existence.has(null)) return ["is lost"];
    if (count > 0 && !existence.has("there") && !isContested) return ["is back, or was never written"];
    const mayBeMore = this.kind === "note" && ["text", "title"].some((field) => this.#writersOf(field).size > 1);
    return count > 1 && !mayBeMore ? [`is there ${count} times`] : [];
  }

  #faultsOf({ values, grades }: Row, isDoubled: boolean): string[] {
    const faults = Object.entries(values).flatMap(([field, value]) => {
      const before = this.values?.[field] ?? "";
      const outcomes = this.#outcomes(field, before);
      // A record that was made anew, or stands twice, may have any value that somebody knew at some time.
      if (isDoubled || this.#removers().size > 0) {
        for (const write of [{ field, value: before }, ...this.#writes])
          if (write.field === field) outcomes.add(write.value);
      }
      const possible = new Set([...outcomes].flatMap((outcome) => outcome?.split(BOTH)));
      const isPossible = value.split(BOTH).every((part) => possible.has(part));
      return isPossible ? [] : [`has the ${field} ${value} instead of ${[...possible].join(" or ")}`];
    });
    const { min, max } = this.grades;
    if (grades < min || grades > max) faults.push(`has ${grades} grades instead of ${min} to ${max}`);
    return faults;
  }

  /**
   * Gives the texts that are lost. When two people write on one note, or beside one mark, both texts have to be kept.
   */
  #lostTexts(rows: readonly Row[]): string[] {
    const field = { note: "text", ink: "pad" }[this.kind as string];
    if (!field) return [];
    return [...this.#writersOf(field)].flatMap((computer) => {
      const last = this.#writes.findLast((write) => write.by === computer && write.field === field && write.isDone);
      if (!last?.value || this.#isCutOff(last)) return [];
      const isThere = rows.some(({ values }) => values[field]?.split(BOTH).includes(last.value ?? ""));
      // Another computer has replaced the text knowingly, or has removed the whole record.
      const isReplaced = this.#writes.some(
        ({ by, ...write }) => by !== computer && [field, ITSELF].includes(write.field) && last.seenBy.has(by),
      );
      const isRemoved = this.#removers().has(computer);
      return isThere || isReplaced || isRemoved ? [] : [`has lost the ${field} ${last.value} of the ${computer.name}`];
    });
  }

  #removers(): Set<Computer> {
    const removals = this.#writes.filter(({ field, value }) => field === ITSELF && value === null);
    return new Set(removals.map(({ by }) => by));
  }

  /** Whether the computer wrote the field again after this write, and nobody knows whether that arrived. */
  #isCutOff({ by, field }: Write): boolean {
    return this.#writes.findLast((write) => write.by === by && write.field === field)?.isDone === false;
  }

  #writersOf(field: string): Set<Computer> {
    return new Set(this.#writes.filter((write) => write.field === field).map(({ by }) => by));
  }

  /** The values that a field may have: from each computer the last one that was written, or one that was cut off. */
  #outcomes(field: string, before: string | null): Set<string | null> {
    const writers = this.#writersOf(field);
    const outcomes = [...writers].flatMap((computer) => {
      const writes = this.#writes.filter((write) => write.by === computer && write.field === field);
      const lastDone = writes.findLastIndex(({ isDone }) => isDone);
      const values = writes.slice(Math.max(0, lastDone)).map(({ value }) => value);
      return lastDone < 0 ? [before, ...values] : values;
    });
    return new Set(writers.size > 0 ? outcomes : [before]);
  }
}

export const keyOf = ({ kind, bookId, name }: Pick<Row, "kind" | "bookId" | "name">) => `${kind} ${name} of ${bookId}`;
