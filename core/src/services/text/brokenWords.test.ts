/*
 * Tests how a line that ends in a hyphen is joined to the next one. bookWords first gathers
 * evidence from the lines of a book, and joinBrokenWord then uses it to drop the hyphen, keep it,
 * or keep it with a blank after it.
 */
import { expect, test } from "vitest";
import { bookWords, joinBrokenWord } from "./brokenWords.ts";

/** Prose in which lines do end within words. */
const PROSE = ["Der Wald war alt, und der Fuchs such-", "te den Weg. Er suchte lange."];

// Each row holds the line's end, the next line, the joined text and what else the book says.
// "read-only" elsewhere keeps its hyphen, while "stato" elsewhere closes "sta-to". With "today"
// once and "to-day" twice, the hyphen stays. In "din-" and "ing-room" only the hyphen at the break
// goes, although "din" is a word in that book too.
test.each([
  ["such-", "te", "suchte", ""],
  ["Ausflug in den Park-", "und", "Ausflug in den Park- und", ""],
  ["nach Baden-", "Baden", "nach Baden-Baden", ""],
  ["der USB-", "stick", "der USB-stick", ""],
  ["TOEPAS-", "SELIJKE", "TOEPASSELIJKE", ""],
  ["a read-", "only file", "a read-only file", "The disk is read-only."],
  ["из-", "за леса", "из-за леса", "Он вышел из-за дома."],
  ["è sta-", "to qui", "è stato qui", "Lui è stato male."],
  ["a weary-", "looking man", "a weary-looking man", "She was weary, but good-looking, looking up."],
  ["Comment vous portez-", "vous ?", "Comment vous portez-vous ?", "Allez-vous bien ?"],
  ["O velho sentou-", "se ali", "O velho sentou-se ali", "Ficou-se, calou-se; disse que fosse. Quase."],
  ["se elle pudes-", "se ir", "se elle pudesse ir", "Ficou-se, calou-se; disse que fosse. Quase."],
  ["e compri-", "mentou-me", "e comprimentou-me", ""],
  ["un air très-", "exalté", "un air très-exalté", "Il est très-bon, très-grand."],
  ["как я по-", "думаю", "как я подумаю", "Он думаю по-русски; пошел, поехал, понял, поле, пока, потом."],
  ["une eau-de-", "vie", "une eau-de-vie", ""],
  ["in the din-", "ing-room", "in the dining-room", "The dining-room was cold, and the din was over."],
  ["au-des-", "sous", "au-dessous", "Elle est au-dessous, des hommes sous elle."],
  ["te tour-", "mentes-tu", "te tourmentes-tu", "une tour"],
  ["ne va-t-", "elle pas", "ne va-t-elle pas", "Une telle femme."],
  ["contentera-", "t-il", "contentera-t-il", ""],
  ["some bread-", "and-butter", "some bread-and-butter", ""],
  ["une eau-", "de-vie", "une eau-de-vie", "de l'eau"],
  ["sich umzuschau-", "en.", "sich umzuschauen.", ""],
  ["sich umzuschau-", "en.", "sich umzuschauen.", `${"Er ging. ".repeat(1500)}Op en af.`],
  ["im\u00ad", "mer", "immer", ""],
  ["selt\u2010", "sam", "seltsam", ""],
  ["to-", "night", "to-night", "in the har\u2010"],
  ["to-", "day", "to-day", "He came today, as he had come to-day and to-day."],
])("%s | %s", (before, next, joined, elsewhere) => {
  // PROSE comes along in each case because it has a word broken at a line's end, "such-" and "te",
  // and the same word whole, "suchte".
  const words = bookWords([...PROSE, before, next, elsewhere]);
  // The result is the first line only, with its end settled: "such", "nach Baden-", or "Park- "
  // with the blank that "und" needs.
  expect(joinBrokenWord(before, next, words) + next).toBe(joined);
});

test("where lines end within no word, their hyphens are the author's", () => {
  // PROSE is left out on purpose. The one broken word that recurs here, "to-day", has its hyphen
  // within a line as well, so nothing suggests that line ends add hyphens.
  const words = bookWords(["They came to-", "day, as they do to-day and", "always, over the sea-", "wall."]);
  // Neither "seawall" nor "sea-wall" stands whole in these lines, so the habit of the book has to
  // decide.
  expect(joinBrokenWord("over the sea-", "wall.", words)).toBe("over the sea-");
});
