/*
 * Checks the fault finder against a small German catalog that is sound, and then against copies of
 * it with one thing changed. Every case compares the complete list of messages, so a fault too
 * many fails as well as one too few. Chinese is tested apart, since its single plural form follows
 * another rule.
 */
import { expect, test } from "vitest";
import { catalogFaults, type Texts } from "./catalogFaults.ts";

const english = {
  "common.save": "Save",
  "common.app": "App",
  "vocab.count": "{count} {count|word|words}",
  "verify.sentTo": "We sent a code to {email}.",
};
const german = {
  "common.save": "Speichern",
  "common.app": "App",
  "vocab.count": "{count} {count|Wort|Wörter}",
  "verify.sentTo": "Wir haben einen Code an {email} gesendet.",
};
/**
 * Taking the key out by destructuring leaves it truly absent, which is reported as missing, not as
 * empty.
 */
const { "common.save": _save, ...withoutSave } = german;
/**
 * "App" is the same in both languages, so the sound catalog passes only because `common.app` is
 * listed here. The wording of `common.save` is settled, so any other text for it is a fault.
 */
const expected = { english, quoted: { "common.save": "Speichern" }, sameAsEnglish: ["common.app"] };

// The columns are the case's name, the texts and the expected faults. Each change is chosen to
// trip one rule: `{count|App|Apps}` has the two forms that German needs, so only the slot's
// absence from English is reported.
test.each<[string, Texts, string[]]>([
  ["a sound catalog", german, []],
  ["a key deleted", withoutSave, ["common.save: missing"]],
  ["a key added", { ...german, "common.saev": "x" }, ["common.saev: English has no such key"]],
  ["a text emptied", { ...german, "verify.sentTo": " " }, ["verify.sentTo: no text"]],
  [
    "a third plural form",
    { ...german, "vocab.count": "{count} {count|Wort|Wörter|Wörter}" },
    ["vocab.count: has 3 forms for count instead of 2 (one/other)"],
  ],
  [
    "a placeholder renamed",
    { ...german, "verify.sentTo": "An {mail} gesendet." },
    ["verify.sentTo: has the placeholders (mail) where English has (email)"],
  ],
  [
    "a plural slot too many",
    { ...german, "common.app": "{count|App|Apps}" },
    ["common.app: has a plural slot for count where English has none"],
  ],
  [
    "a line broken elsewhere",
    { ...german, "verify.sentTo": "Ein Code ging\nan {email}." },
    ["verify.sentTo: breaks its lines unlike English"],
  ],
  ["a brace left open", { ...german, "verify.sentTo": "An {email} gesendet}." }, ["verify.sentTo: has a stray brace"]],
  [
    "a settled text altered",
    { ...german, "common.save": "Sichern" },
    ['common.save: "Sichern" should read "Speichern"'],
  ],
  [
    "a text left in English",
    { ...german, "verify.sentTo": english["verify.sentTo"] },
    ['verify.sentTo: still the English text "We sent a code to {email}."'],
  ],
])("%s", (_case, texts, faults) => {
  expect(catalogFaults("de", texts, expected)).toEqual(faults);
});

test("Chinese has no use for a plural slot", () => {
  const chinese = { "vocab.count": "{count} {count|个词}" };
  // English is cut down to this one key, or the others would be reported as missing.
  const faults = catalogFaults("zh", chinese, { ...expected, english: { "vocab.count": english["vocab.count"] } });
  expect(faults).toEqual(["vocab.count: needs no plural slot for count"]);
});
