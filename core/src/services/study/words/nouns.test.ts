/*
 * Runs nouns through readNoun as a model might have described them, with the gender given as an
 * article, a letter or a word in the noun's own language. The expected headwords cover both steps
 * behind it: finding the article for the gender, then swapping it where the noun's first sounds
 * want another. The remaining tests call the article helpers directly, since readNoun strips a
 * lemma with them before it chooses an article.
 */
import { expect, test } from "vitest";
import { genderOfArticle, stripLeadingArticle, withoutArticles } from "./articles.ts";
import { readNoun } from "./nouns.ts";

// "studente" with "maschile" goes from masculine to "il", and "s" before a consonant turns that
// into "lo". "agua" gets "el" but stays feminine, because the gender is read from what was given
// and not from the final article. "der/die" is one mark that matches no gender, so there is no
// article and no noun.
test.each([
  ["de", "Haus", "n", "das Haus", "neuter"],
  ["de", "Tür", "feminin", "die Tür", "feminine"],
  ["de", "Apfel", "der (maskulin)", "der Apfel", "masculine"],
  ["de", "See", "der/die", undefined, undefined],
  ["nl", "huis", "onzijdig", "het huis", "neuter"],
  ["nl", "deur", "vrouwelijk", "de deur", "feminine"],
  ["fr", "hôpital", "l'", "l'hôpital", "unknown"],
  ["fr", "rue", "f", "la rue", "feminine"],
  ["fr", "f maison", "f", "la maison", "feminine"],
  ["fr", "le homme", "le", "l'homme", "masculine"],
  ["fr", "école", "f", "l'école", "feminine"],
  ["fr", "homme", "m", "l'homme", "masculine"],
  ["fr", "heure", "la", "l'heure", "feminine"],
  ["fr", "héroïne", "f", "l'héroïne", "feminine"],
  ["fr", "héros", "m", "le héros", "masculine"],
  ["fr", "hache", "f", "la hache", "feminine"],
  ["fr", "Hercule", "m", "l'Hercule", "masculine"],
  ["fr", "huitième", "m", "le huitième", "masculine"],
  ["fr", "onze", "m", "le onze", "masculine"],
  ["it", "studente", "maschile", "lo studente", "masculine"],
  ["it", "libro", "m", "il libro", "masculine"],
  ["it", "zio", "il", "lo zio", "masculine"],
  ["it", "amica", "f", "l'amica", "feminine"],
  ["es", "agua", "la", "el agua", "feminine"],
  ["es", "abeja", "f", "la abeja", "feminine"],
  ["es", "libro", "el", "el libro", "masculine"],
  ["pt", "livro", "o", "o livro", "masculine"],
  ["pt", "mesa", "feminino", "a mesa", "feminine"],
  ["en", "house", "n", undefined, undefined],
  ["de", "Leute", "plural", undefined, undefined],
])("the dictionary form of the noun %s %s (%s) is %s", (language, lemma, gender, headword, named) => {
  const noun = readNoun(lemma, { posCategory: "noun", nounInfo: { gender } }, language);
  // An undefined noun gives two undefined values here, which is what the rows without a headword
  // expect.
  expect([noun?.headword, noun?.gender]).toEqual([headword, named]);
});

test.each([
  ["de", "der die das ein eine"],
  ["en", "the a an"],
  ["fr", "le la les un une l'"],
  ["es", "el la los las un una"],
  ["it", "il lo la i gli le un uno una l' un'"],
  ["pt", "o a os as um uma"],
  ["nl", "de het een 't"],
])("in the language %s a noun may come with any of %s, and is shown without", (language, articles) => {
  // Only "l'" and "un'" are joined to the noun; "'t" begins with its apostrophe and needs the
  // blank.
  const written = articles.split(" ").map((article) => (/[lun]'$/.test(article) ? `${article}Xyz` : `${article} Xyz`));
  // The set folds equal results into one, so a single article left standing would show as a second
  // entry.
  expect([...new Set(written.map((noun) => withoutArticles(noun, language)))]).toEqual(["Xyz"]);
});

test("where the article doesn't tell the gender, a mark does", () => {
  const marks = [
    ["fr", "eau", "f"],
    ["fr", "homme", "m"],
    ["fr", "rue", "f"],
    ["es", "agua", "f"],
    ["it", "zio", "m"],
    ["fr", "eau", "l'"],
  ].map(([language = "", lemma = "", gender]) => {
    return readNoun(lemma, { posCategory: "noun", nounInfo: { gender } }, language)?.genderMark;
  });
  // "el" reads as masculine while "agua" is feminine, hence "f."; "lo" already agrees with "zio".
  // For the last "eau" only "l'" was given, so both sides are unknown and there is nothing to
  // mark.
  expect(marks).toEqual(["f.", "m.", "", "f.", "", ""]);
});

test("a word of another kind gets no article, whatever is said of its gender", () => {
  // "das" would give a German noun its article, so it must be the category that stops this one.
  expect(readNoun("essen", { posCategory: "verb", nounInfo: { gender: "das" } }, "de")).toBeUndefined();
});

test("an article is taken off once, and only the one that was meant", () => {
  // The article is matched together with the blank after it, so the "Die" that begins "Diele"
  // stays.
  expect(stripLeadingArticle("die Diele", "die")).toBe("Diele");
  // Capitals and the curly apostrophe are evened out before the lookup; "l'" and "les" stand for
  // either gender.
  expect(["Die", "l’", "les"].map(genderOfArticle)).toEqual(["feminine", "unknown", "unknown"]);
});
