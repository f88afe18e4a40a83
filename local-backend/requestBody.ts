import type { Context } from "hono";
import { refuse } from "./refuse.ts";

const SHORT_TEXT = 1000;
export const LONG_TEXT = 200_000;

/** Reads the JSON object that a request carries. */
export async function readBody(c: Context): Promise<RequestBody> {
  const fields: unknown = await c.req.json().catch(() => refuse(400, "The body is not JSON."));
  if (typeof fields !== "object" || fields === null || Array.isArray(fields)) refuse(400, "A JSON object is expected.");
  return new RequestBody(fields as Record<string, unknown>);
}

/** The fields of a request's body. Each one is checked for its kind and size when it is read. */
export class RequestBody {
  readonly #fields: Record<string, unknown>;

  constructor(fields: Record<string, unknown>) {
    this.#fields = fields;
  }

  has(name: string): boolean {
    return this.#fields[name] !== undefined;
  }

  text(name: string, maxLength = SHORT_TEXT): string {
    return this.optionalText(name, maxLength) ?? refuse(400, `${name}: a text is expected.`);
  }

  /** A text, or null if the field is null or missing. */
  optionalText(name: string, maxLength = SHORT_TEXT): string | null {
    const value = this.#fields[name] ?? null;
    if (value !== null && (typeof value !== "string" || value.length > maxLength)) {
      refuse(400, `${name}: a text of at most ${maxLength} characters is expected.`);
    }
    return value;
  }

  number(name: string): number {
    const value = this.#fields[name];
    return typeof value === "number" ? value : refuse(400, `${name}: a number is expected.`);
  }

  whole(name: string): number {
    return this.optionalWhole(name) ?? refuse(400, `${name}: a whole number is expected.`);
  }

  optionalWhole(name: string): number | null {
    const value = this.#fields[name] ?? null;
    if (value !== null && !Number.isSafeInteger(value)) refuse(400, `${name}: a whole number is expected.`);
    return value as number | null;
  }

  isTrue(name: string): boolean {
    return this.#fields[name] === true;
  }

  oneOf<Value extends string>(name: string, values: readonly Value[]): Value {
    const value = this.#fields[name];
    return values.find((known) => known === value) ?? refuse(400, `${name}: one of ${values.join(", ")} is expected.`);
  }

  /** A record or list as JSON text, unchanged. */
  json(name: string, maxLength = LONG_TEXT): string | null {
    const value = this.#fields[name] ?? null;
    if (value === null) return null;
    const text = JSON.stringify(value);
    if (typeof value !== "object" || text.length > maxLength) refuse(400, `${name}: a record or list is expected.`);
    return text;
  }

  /** The whole body as JSON text. */
  toString(): string {
    return JSON.stringify(this.#fields);
  }
}
