/*
 * Pins down how the reader tells a book's language, cuts a snippet around a search hit, compares
 * words and edits, and widens a selection to whole words. Most checks are tables of input and
 * expected result that one short body runs through. The sample sentences are repeated to reach the
 * lengths where the detector changes its behaviour, so the repeat counts belong to the cases. No
 * state passes from one test to another.
 */
import { expect, test } from "vitest";
import { changedText } from "./changedText.ts";
import { correctHanKana, detectBookLanguage, detectIso3 } from "./detectLanguage.ts";
import { searchSnippet } from "./searchSnippet.ts";
import { isSameWord, isWordLikeSegment, wordEndAfter, wordStartBefore } from "./words.ts";

const german = "Als Gregor eines Morgens erwachte, fand er sich in seinem Bett und wusste nicht, wie ihm geschah. ";
const english = "This book is for the use of anyone anywhere at no cost and with almost no restrictions whatsoever. ";
/**
 * The English around the markers far outweighs the three German sentences, so German wins only if
 * both ends are cut off. The markers differ in case and in the blank after the asterisks, which
 * the patterns must allow.
 */
const framed = `${english.repeat(9)}\n*** Start of the book ***\n${german.repeat(3)}\n***END OF the book***\n${english.repeat(90)}`;

// "ein Wort." has 9 characters, one fewer than the detector asks for. In the fourth row 60 times
// 99 characters put the start marker at about 5940, beyond the first 5000 that are searched, so
// the English before it stays. The fifth row leaves an empty body between its markers.
test.each([
  ["ein Wort.", null, "en"],
  [german, "deu", "de"],
  [framed, "deu", "de"],
  [`${english.repeat(60)}\n*** START OF the book ***\n${german}`, "eng", "en"],
  ["***START OF the book***\n***END OF the book***", null, "en"],
  ["Det var en gång en flicka som gick till skogen för att plocka blåbär åt sin gamla mormor.", "swe", "en"],
  ["吾輩は猫である。名前はまだ無い。どこで生れたかとんと見当がつかぬ。", "jpn", "ja"],
  ["那是最好的时代,那是最坏的时代;那是智慧的年头,那是愚昧的年头。", "cmn", "zh"],
  ["Все счастливые семьи похожи друг на друга, каждая несчастливая семья несчастлива по-своему.", "rus", "ru"],
  ["Всички щастливи семейства си приличат, всяко нещастно семейство е нещастно по свой начин.", "bul", "en"],
  ["Усі щасливі родини схожі одна на одну, кожна нещаслива родина нещаслива по-своєму.", "ukr", "en"],
  ["그는 아침 일찍 일어나 창문을 열고 멀리 보이는 산을 바라보았다.", "kor", "ko"],
])("the language of a text, row %#", (text, iso3, language) => {
  // Both results are compared because null, "swe", "bul" and "ukr" all end as "en" for the book;
  // only the first value tells them apart.
  expect([detectIso3(text), detectBookLanguage(text)]).toEqual([iso3, language]);
});

/**
 * Six of these make more than 2000 characters, the length above which a text can overrule a
 * declaration in its own script.
 */
const story = `${german}Draußen regnete es, und vom Hof herauf rief jemand nach dem Schlüssel, den keiner mehr gesehen hatte. Seine Schwester klopfte leise an die Tür und fragte, ob er krank sei. „Nein“, wollte er sagen, aber es wurde nur ein Husten daraus. So blieb er liegen, zählte die Tropfen am Fenster und dachte an den Zug, der um fünf Uhr ohne ihn abgefahren war. `;
/**
 * One round of this has 68 Latin letters against 26 Korean ones. Korean still wins as the main
 * script because its letters weigh four times as much: 104 to 68.
 */
const names = "Debian GNU/Linux, Ian Murdock, Bruce Perens and Software in the Public Interest, Inc. ";
const korean = "그는 아침 일찍 일어나 창문을 열고 멀리 보이는 산을 바라보았다. ";

// The foreword fills the whole first piece with 2475 characters, so the second piece, which counts
// twice, must decide. Nine English sentences are only 891 characters, too short to refute "de-AT"
// or "ger". "German!" is no valid language tag: Intl.Locale throws, and the text alone decides.
test.each([
  ["Korean with many names", (names + korean).repeat(20), undefined, "ko"],
  [
    "Russian after a French beginning",
    `${"Eh bien, mon prince, ils sont à nous. ".repeat(30)}${"Он вышел из дома рано утром. ".repeat(70)}`,
    undefined,
    "ru",
  ],
  ["a long foreword in English", english.repeat(25) + german.repeat(200), undefined, "de"],
  ["what the file declares", english.repeat(9), "de-AT", "de"],
  ["what the file declares with three letters", english.repeat(9), "ger", "de"],
  ["a German story that the maker's program has declared English", story.repeat(6), "en", "de"],
  ["a German textbook that explains in English", (story + english.repeat(9)).repeat(9), "de", "de"],
  ["a declaration in another script", korean.repeat(9), "en", "ko"],
  ["English that is declared Japanese", english.repeat(9), "ja", "en"],
  ["a declaration of no book language", german.repeat(9), "sv", "de"],
  ["a declaration that is none", german.repeat(9), "German!", "de"],
])("%s", (_name, text, declared, language) => {
  expect(detectBookLanguage(text, declared)).toBe(language);
});

// With 1000 characters, 5 kana are a share of 0.005, below 0.01, and make it Chinese; 60 are 0.06,
// above 0.05, and make it Japanese. At 0.03 either verdict stands. With 49 characters, one below
// the minimum, nothing is corrected.
test.each([
  ["jpn", 1000, 5, "cmn"],
  ["jpn", 1000, 30, "jpn"],
  ["cmn", 1000, 30, "cmn"],
  ["cmn", 1000, 60, "jpn"],
  ["jpn", 49, 0, "jpn"],
  ["kor", 1000, 0, "kor"],
])("%s with %i characters and %i kana is %s", (verdict, han, kana, language) => {
  expect(correctHanKana(verdict, "時".repeat(han) + "の".repeat(kana))).toBe(language);
});

/**
 * 10 digits, the 4 letters of the hit and 286 fillers: 300 characters, with the hit near the
 * beginning.
 */
const long = `0123456789Hund${"x".repeat(286)}`;

// A cut side keeps 50 characters: 40 fillers and the 10 digits before the hit, for example.
// Without a hit the start of the text stands in "before". "regen" must pass over the end of
// "Landregen". Lowercasing "İ" makes it one unit longer, so a position found in lowercased text
// would be off by one in the original.
test.each([
  ["Der Hund schläft.", "hund", { before: "Der ", hit: "Hund", after: " schläft." }],
  ["Der Hund schläft.", "Katze", { before: "Der Hund schläft.", hit: "", after: "" }],
  [long, "hund", { before: "0123456789", hit: "Hund", after: `${"x".repeat(50)}…` }],
  [long, "Katze", { before: `${long.slice(0, 54)}…`, hit: "", after: "" }],
  [
    `${"y".repeat(99)}${long}`,
    "hund",
    { before: `…${"y".repeat(40)}0123456789`, hit: "Hund", after: `${"x".repeat(50)}…` },
  ],
  [`Hund${"x".repeat(90)}`, "hund", { before: "", hit: "Hund", after: "x".repeat(90) }],
  ["At noon a letter came.", "a", { before: "At noon ", hit: "a", after: " letter came." }],
  ["猫と犬", "と", { before: "猫", hit: "と", after: "犬" }],
  ["Ein Landregen ist Regen.", "regen", { before: "Ein Landregen ist ", hit: "Regen", after: "." }],
  ["İzmir'de Ayla bekledi.", "ayla", { before: "İzmir'de ", hit: "Ayla", after: " bekledi." }],
])("the window around a hit, row %#", (text, hit, snippet) => {
  expect(searchSnippet(text, hit)).toEqual(snippet);
});

test("words and edits are compared without what the eye skips", () => {
  expect([isSameWord(" Haus", "haus "), isSameWord("l'eau", "L’eau"), isSameWord("Haus", "Maus")]).toEqual([
    true,
    true,
    false,
  ]);
  // Two apostrophes, so that replacing only the first one would fail.
  expect(isSameWord("d'aujourd'hui", "d’aujourd’hui")).toBe(true);
  // Shaped like the word segments of Intl.Segmenter. The digit must count as a word although its
  // flag says no.
  const segments = [
    { segment: "7", isWordLike: false },
    { segment: "…", isWordLike: false },
    { segment: "ね", isWordLike: true },
  ];
  expect(segments.map(isWordLikeSegment)).toEqual([true, false, true]);
  // Blank text and text that is unchanged once trimmed both give null, so neither leads to a save.
  expect([changedText("  ", "Ada"), changedText(" Ada ", "Ada"), changedText(" Eva ", "Ada")]).toEqual([
    null,
    null,
    "Eva",
  ]);
});

// The brackets mark what is selected. A hyphen ends a word unless it is itself selected, an elided
// article is taken in only when selected, and Japanese does not grow at all, having no blanks to
// grow to.
test.each([
  ["ein Donau[dampf]schiff", "Donaudampfschiff"],
  ["»[Verzeih, ich will m]ich", "Verzeih, ich will mich"],
  ["[rend]ez-vous", "rendez"],
  ["rendez[-]vous", "rendez-vous"],
  ["rendez-[vo]us", "vous"],
  ["Il pense à l’[amour]", "amour"],
  ["Il pense à [l’]amour", "l’amour"],
  ["I do[n't]", "don't"],
  ["said 'Y[es]' and", "Yes"],
  ["Good--[an]d", "and"],
  ["im Jahr 1[9]14.", "1914"],
  ["彼は食[べま]した", "べま"],
])("a passage that cuts words grows to them: %s", (text, whole) => {
  const shown = text.replace(/[[\]]/g, "");
  // Taking out "[" moves everything behind it one place to the left, hence the minus one. In the
  // first row the brackets stand at 9 and 15, and "dampf" is 9 to 14 in the shown text.
  const [start, end] = [text.indexOf("["), text.indexOf("]") - 1];
  expect(shown.slice(wordStartBefore(shown, start), wordEndAfter(shown, end))).toBe(whole);
});
