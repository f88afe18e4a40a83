import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import { isInstruction } from "./saysNothing.ts";
import { withoutMarkup } from "./withoutMarkup.ts";

/**
 * The records with any of the fields, wherever the model has put them: bare, in a list, or under a name of its own. What
 * lies inside such a record is part of it.
 */
export function recordsWith(answer: unknown, fields: readonly string[]): Record<string, unknown>[] {
  const record = fieldsOf(answer);
  if (fields.some((name) => name in record)) return [record];
  return Object.values(record).flatMap((value) => recordsWith(value, fields));
}

/** The values of a list or a record; a single value counts as a list of one. */
export function listOf(value: unknown): unknown[] {
  if (value === undefined || value === null) return [];
  return typeof value === "object" ? Object.values(value) : [value];
}

/** What stands in the place of a form that a word doesn't have. */
const NO_FORM = /^(?:[^\p{L}\p{N}]*|null|none|n\/a|unknown|\(?no plural\)?)$/iu;

export function formOf(text: string): string {
  return NO_FORM.test(text) ? "" : text;
}

/** Enough for a few words. */
const TEXT_MAX_CHARS = 200;

/**
 * A field that has to be a text, cut off where no honest answer goes on; models also give lists, and numbers. One that
 * repeats what was asked for is empty.
 */
export function textOf(value: unknown, maxChars = TEXT_MAX_CHARS): string {
  const texts = listOf(value).filter((part) => typeof part === "string" || typeof part === "number");
  const text = withoutMarkup(texts.join(", ")).trim().slice(0, maxChars);
  return isInstruction(text) ? "" : text;
}
