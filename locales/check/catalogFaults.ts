/*
 * Compares a language's texts with the English ones and describes each difference that counts as a
 * fault. Nested catalogs are first flattened to dotted keys; then `catalogFaults` checks which
 * keys exist, and hands each text that isn't empty to `patternFaults` for its placeholders, plural
 * slots, braces and line breaks. Faults are collected, not thrown, so one run shows them together.
 */
import { pluralCategories } from "#core/base/locale/plurals.ts";
import type { UiLocale } from "#core/base/locale/uiLocales.ts";

/** Texts by their keys. Those of the desktop catalog have "desktop:" before their key. */
export type Texts = Readonly<Record<string, string>>;

export interface Expectations {
  english: Texts;
  /** Texts whose wording is settled for this language. */
  quoted: Texts;
  /** Keys whose text may be the English one. */
  sameAsEnglish: readonly string[];
}

/**
 * A plural slot such as `{count|word|words}`, here with the name `count` and 2 forms.
 */
interface Slot {
  name: string;
  forms: number;
}

/**
 * Each level passes its path down as the prefix: `{ home: { tabs: { shelf: "x" } } }` becomes `{
 * "home.tabs.shelf": "x" }`. Any value that isn't an object is copied unchecked, which is why
 * `catalogFaults` tests for strings itself.
 */
export function flatten(section: object, prefix = ""): Record<string, string> {
  const texts: Record<string, string> = {};
  for (const [name, value] of Object.entries(section)) {
    const key = prefix + name;
    if (typeof value === "object" && value !== null) Object.assign(texts, flatten(value, `${key}.`));
    else texts[key] = value;
  }
  return texts;
}

/** Finds the faults of a language's texts. Each line begins with the key that it is about. */
export function catalogFaults(locale: UiLocale, texts: Texts, expected: Expectations): string[] {
  const { english, quoted, sameAsEnglish } = expected;
  // Keys unknown to English come first; the other faults follow in the order of the English keys.
  const faults = Object.keys(texts)
    .filter((key) => !(key in english))
    .map((key) => `${key}: English has no such key`);
  for (const [key, source] of Object.entries(english)) {
    const text = texts[key];
    if (text === undefined) faults.push(`${key}: missing`);
    else if (typeof text !== "string" || text.trim() === "") faults.push(`${key}: no text`);
    else {
      faults.push(...patternFaults(locale, text, source).map((fault) => `${key}: ${fault}`));
      const settled = quoted[key];
      if (settled !== undefined && text !== settled) faults.push(`${key}: "${text}" should read "${settled}"`);
      // A settled text may equal the English one, since the comparison above has already judged
      // it.
      if (locale !== "en" && settled === undefined && text === source && !sameAsEnglish.includes(key)) {
        faults.push(`${key}: still the English text "${text}"`);
      }
    }
  }
  return faults;
}

function patternFaults(locale: UiLocale, text: string, source: string): string[] {
  const faults: string[] = [];
  // The names are compared as sorted lists, so their order in the sentence is free, but a name
  // used twice in English must be used twice here too.
  const names = placeholdersOf(text).join(", ");
  const sourceNames = placeholdersOf(source).join(", ");
  if (names !== sourceNames) faults.push(`has the placeholders (${names}) where English has (${sourceNames})`);

  const categories = pluralCategories[locale];
  const sourceSlots = slotsOf(source).map(({ name }) => name);
  for (const { name, forms } of slotsOf(text)) {
    if (!sourceSlots.includes(name)) faults.push(`has a plural slot for ${name} where English has none`);
    // With a single plural category a slot has nothing to choose between, however many forms it
    // lists.
    if (categories.length === 1) faults.push(`needs no plural slot for ${name}`);
    else if (forms !== categories.length) {
      faults.push(`has ${forms} forms for ${name} instead of ${categories.length} (${categories.join("/")})`);
    }
  }

  // Well-formed placeholders and slots are taken out first, so any brace left over is stray: `An
  // {email} gesendet}.` leaves `An  gesendet}.`
  if (/[{}]/.test(text.replace(/\{\w+(\|[^|{}]*)*\}/g, ""))) faults.push("has a stray brace");
  if (text.split("\n").length !== source.split("\n").length) faults.push("breaks its lines unlike English");
  return faults;
}

/**
 * A slot isn't matched here, because the closing brace must follow the name directly.
 */
function placeholdersOf(text: string): string[] {
  return [...text.matchAll(/\{(\w+)\}/g)].map((match) => match[1]!).sort();
}

/**
 * For `{count|word|words}` the second group is `|word|words`. Splitting it gives an empty piece
 * before the first bar, hence the minus one: 3 - 1 = 2 forms.
 */
function slotsOf(text: string): Slot[] {
  return [...text.matchAll(/\{(\w+)((?:\|[^|{}]*)+)\}/g)].map((match) => ({
    name: match[1]!,
    forms: match[2]!.split("|").length - 1,
  }));
}
