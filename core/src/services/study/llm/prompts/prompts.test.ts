/*
 * Runs the prompt functions against a model server on this machine, which replies with text that
 * each test sets beforehand. The tests look both at what was asked, through the recorded requests,
 * and at what is read from replies that are odd, cut off or empty. All tests share one server and
 * one config, and the server is reset before each test. The last test collects the prompts for the
 * languages in a snapshot file.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { BOOK_LANGUAGES } from "#core/base/language/bookLanguages.ts";
import { UI_LOCALE_IDS } from "#core/base/locale/uiLocales.ts";
import { setApiOrigin } from "#core/base/registry/apiOrigin.ts";
import { type ModelServer, startModelServer } from "#e2e/model-server/startModelServer.ts";
import { buildBookChatSystemPrompt } from "../../chat/chatPrompt.ts";
import type { TranslationConfig } from "../types.ts";
import { askAboutSentence } from "./askAboutSentence.ts";
import { llmAnalyze } from "./llmAnalyze.ts";
import { llmConjugate, llmLookupForms } from "./llmConjugate.ts";
import { llmLookup } from "./llmLookup.ts";
import { llmTokenize } from "./llmTokenize.ts";

let server: ModelServer;
let config: TranslationConfig;

/**
 * Reads the last message of the latest request, so it has to be called before another request is
 * made.
 */
const prompt = () => server.requests.at(-1)?.body.messages?.at(-1)?.content;

beforeAll(async () => {
  setApiOrigin("https://api.corvane.test");
  server = await startModelServer();
  // The "custom" provider has no endpoint of its own, which is why `customEndpoint` can lead the
  // requests to the test server.
  config = { provider: "custom", apiKeys: { custom: "k" }, model: "m", customEndpoint: server.openAiEndpoint };
});
// Some tests read all recorded requests together, so those of an earlier test must be gone.
beforeEach(() => server.reset());
afterAll(() => server.close());

test("a word's answer is asked for in the reader's language and read field by field", async () => {
  const raw: string[] = [];
  // The reply has neither "word" nor "base", and gives lists where text is expected. The missing
  // fields are filled with the word that was asked about, the list of meanings becomes "head,
  // chief" without its asterisks, and the gender becomes plain text.
  server.answer(
    /./,
    '{"pos": "Noun", "meaning": ["**head**", "chief"], "nounInfo": {"gender": ["der"], "plural": "Köpfe"}}',
  );
  const { result } = await llmLookup("Kopf", "de", "zh-HK", config, "Der Kopf tut weh.", (text) => raw.push(text));
  expect(result).toEqual({
    word: "Kopf",
    base: "Kopf",
    pos: "Noun",
    posCategory: "noun",
    meaning: "head, chief",
    nounInfo: { gender: "der", plural: "Köpfe" },
  });
  expect(raw).toEqual([expect.stringContaining('"Noun"')]);
  expect(prompt()).toContain('Context: "Der Kopf tut weh."');
  expect(prompt()).toContain("der/die/das");
  expect(prompt()).toContain("Chinese (Traditional)");

  // Some models put the gender outside of the noun's fields, or give a list.
  server.answer(/./, '[{"pos": "noun", "meaning": "head", "gender": "der", "plural": "Köpfe"}]');
  expect((await llmLookup("Kopf", "de", "en", config)).result).toMatchObject({ nounInfo: result.nounInfo });
  // Three ways of saying that there is no plural; each must come out as null and not as a plural
  // form.
  for (const plural of ["-", "None", "(no plural)"]) {
    server.answer(/./, JSON.stringify({ pos: "noun", meaning: "hail", nounInfo: { gender: "der", plural } }));
    const hail = await llmLookup("Hagel", "de", "en", config);
    expect(hail.result.nounInfo).toEqual({ gender: "der", plural: null });
  }
});

test("who reads in the language of the interface gets an explanation in simple words", async () => {
  // One reply serves both calls: the lookup needs "meaning", the analysis "translation".
  server.answer(/./, '{"pos": "noun", "meaning": "a building to live in", "translation": "He went home."}');
  await llmLookup("house", "en", "en", config, "The house burns.");
  expect(prompt()).toContain("short explanation in simple English words");
  await llmAnalyze("He repaired to his abode.", "en", "en", config);
  expect(prompt()).toContain("the same in simple English words");
  // Joins the bodies of both requests, so the wording for a foreign language may stand in neither
  // of them.
  expect(server.requests.map(({ body }) => JSON.stringify(body)).join()).not.toContain("translation into");
  // The word itself explains nothing.
  server.answer(/./, '{"pos": "noun", "meaning": "House"}');
  await expect(llmLookup("house", "en", "en", config)).rejects.toThrow("LLM_EMPTY_ANALYSIS|0||House");
});

test("of an answer that breaks off, nothing is remembered; of one that is only badly quoted, everything", async () => {
  // The brackets in "[noun]" and "[1]" must not be taken for the start or end of the JSON. The
  // text stops inside "contextTranslation", after a complete meaning: "head" is returned, but not
  // as sound.
  server.answer(/./, 'Of "Kopf" [noun]: {"pos": "noun", "meaning": "head", "contextTranslation": "My head[1] hu');
  const { result, isSound } = await llmLookup("Kopf", "de", "en", config);
  expect([result.meaning, isSound]).toEqual(["head", false]);
  // The quotation mark after "Haupt" ends the string too early for strict JSON, yet the closing
  // brace is there, so the answer counts as whole.
  server.answer(/./, '{"pos": "noun", "meaning": "Haupt", "contextTranslation": "„Mein Haupt", sagt er."}');
  expect((await llmLookup("Kopf", "de", "de", config)).isSound).toBe(true);
  // A conjugation that stops halfway gives no result at all, unlike the lookup above, which keeps
  // what it could read.
  server.answer(/./, '{"tenses": ["Präsens"], "conjugation": [["gehe", "ge');
  expect(await llmConjugate("gehen", "de", config)).toBeUndefined();
});

/**
 * The doubled article and the "propn" are to be corrected, `plain` is to pass unchanged, and
 * `unknown` has nothing but its word.
 */
const word = { word: "Kopf", base: "der der Kopf", pos: "propn", meaning: "head" };
const plain = { word: "Diele", base: "die Diele", pos: "noun", meaning: "board" };
const unknown = { word: "tut" };

// The same words under "sentences", as a bare list, under an unknown key next to a plain text, and
// one level deeper.
test.each([
  { sentences: [{ words: [word, plain, unknown] }] },
  [{ words: [word, plain, unknown] }],
  { foo: "x", bar: [{ words: [word, plain, unknown] }] },
  { answer: { sentences: [{ words: [word, plain, unknown] }] } },
])("an analysis is found in %j", async (answer) => {
  server.answer(/./, JSON.stringify(answer));
  const { sentences } = await llmAnalyze("Der Kopf.\n\nEr tut weh.", "de", "en", config);
  // One of the two articles goes, and "propn" comes out as a noun. Fields that the reply lacks
  // become empty text, or "other" for the part of speech.
  const words = [
    { ...word, base: "der Kopf", posCategory: "noun" },
    { ...plain, posCategory: "noun" },
    { ...unknown, base: "", pos: "other", posCategory: "other", meaning: "" },
  ];
  // Two sentences were asked about and one record came without saying which it belongs to, so
  // `originalText` stays empty.
  expect(sentences).toEqual([{ originalText: "", translation: "", structure: "", words }]);
  // The blank line between the paragraphs is gone and the sentences are numbered. The `s` flag
  // lets the dots of the pattern run across line breaks.
  expect(prompt()).toMatch(/these German .*EXACTLY 2 object.*into English.*\n1\. Der Kopf\.\n2\. Er tut weh\.$/s);
});

test("a long sentence is translated and explained to its end", async () => {
  // The texts have 1187 and 1583 characters, and both must come back uncut.
  const [translation, structure] = ["He went on. ".repeat(99).trim(), "A verb follows. ".repeat(99).trim()];
  server.answer(/./, JSON.stringify({ sentences: [{ originalText: "Er ging.", translation, structure }] }));
  const { sentences } = await llmAnalyze("Er ging.", "de", "en", config);
  expect(sentences).toEqual([{ originalText: "Er ging.", translation, structure, words: [] }]);
});

// The first reply repeats one sentence without its asterisks and full stop and leaves out the
// other; the second merely numbers them. Either way `originalText` is the sentence as it was
// given, asterisks included.
test.each([
  '{"sentences": [{"originalText": "Er ging", "translation": "He went."}, {"translation": "She stayed."}]}',
  '{"1": {"translation": "He went."}, "2": {"translation": "She stayed."}}',
])("a sentence is the one that was asked about, whether the model repeats it or not: %s", async (answer) => {
  server.answer(/./, answer);
  const { sentences } = await llmAnalyze("Er *ging*. Sie blieb.", "de", "en", config);
  expect(sentences.map(({ originalText, translation }) => [originalText, translation])).toEqual([
    ["Er *ging*.", "He went."],
    ["Sie blieb.", "She stayed."],
  ]);
});

test("of a model that doesn't find the end, each word is taken as often as it is there", async () => {
  // Words that the model spells otherwise than the sentence can't be counted.
  const words = ["er", "weiß", "dass", "er", "muss", "dass", "sie", "kam", "kam", "kam"].map((text) => ({
    word: text,
  }));
  server.answer(/./, JSON.stringify({ words }));
  const { sentences } = await llmAnalyze("Er weiß, daß er muß, daß sie kam.", "de", "en", config);
  // "kam" stands in the sentence once, so two of the three are dropped. "er" stays twice because
  // "Er" counts too, and "dass" stays twice because the sentence has "daß".
  expect(sentences[0]?.words.map(({ word: text }) => text).join(" ")).toBe("er weiß dass er muss dass sie kam");
});

test("of an analysis that breaks off, half a sentence doesn't pass for the whole one", async () => {
  // Leaves the list of words and the object around it open, so that each caller decides where the
  // answer breaks off.
  const analyzed = (words: string) =>
    `"translation": "t", "words": [${words.split(" ").map((text) => `{"word": "${text}"}`)}`;
  const analyze = async (answer: string) => {
    server.answer(/./, answer);
    const { sentences } = await llmAnalyze("Er ging fort. Sie blieb. Wo?", "de", "en", config);
    return sentences.map(({ originalText, words }) => [originalText, words.map(({ word: text }) => text).join(" ")]);
  };
  // The second sentence stops in the middle of a word and loses even "Sie", which was complete.
  // The third was never reached, but still has its place in the result.
  expect(await analyze(`[{${analyzed("Er ging fort .")}]}, {${analyzed("Sie")}, {"word": "bli`)).toEqual([
    ["Er ging fort.", "Er ging fort ."],
    ["Sie blieb.", ""],
    ["Wo?", ""],
  ]);
  // Only the last brackets are missing.
  expect((await analyze(`{"sentences": [{${analyzed("Er ging fort")}`))[0]).toEqual(["Er ging fort.", "Er ging fort"]);
});

test("an analysis without sentences fails with what came instead", async () => {
  server.answer(/./, '{"error": "a|b"}');
  // The bar separates the parts of the error message, so a bar within the answer is replaced by a
  // slash.
  await expect(llmAnalyze("Ja.", "de", "en", config)).rejects.toThrow('LLM_EMPTY_ANALYSIS|0||{"error":"a/b"}');
  // A long refusal is cut after its beginning.
  const refusal = "I can't do that. ".repeat(99);
  server.answer(/./, refusal);
  // Given an `Error`, `toThrow` compares the whole message; a plain string would also match if
  // more text followed the 200 characters.
  const failure = new Error(`LLM_EMPTY_ANALYSIS|0||${refusal.slice(0, 200)}`);
  await expect(llmAnalyze("Ja.", "de", "en", config)).rejects.toThrow(failure);
  // A record with the right fields but nothing in them counts as no answer.
  server.answer(/./, '{"sentences": [{"translation": "", "words": []}]}');
  await expect(llmAnalyze("Ja.", "de", "en", config)).rejects.toThrow("LLM_EMPTY_ANALYSIS");
});

test("verbs, forms, parts of speech and a question of the reader's own", async () => {
  // The pronoun before "falo" has to go, and the table is found although it lies inside "verb".
  server.answer("Conjugate", '{"verb": {"tenses": ["Presente"], "conjugation": [["eu falo", "falas"]]}}');
  expect(await llmConjugate("falar", "pt", config)).toEqual({ tenses: ["Presente"], conjugation: [["falo", "falas"]] });
  expect(prompt()).toContain('Portuguese verb "falar" for [eu, tu, ele/ela, nós, vós, eles/elas]');
  server.answer("Conjugate", "{}");
  expect(await llmConjugate("falar", "pt", config)).toBeUndefined();
  // The number among the forms is skipped, and the article of "der Gang" is left out of the
  // question.
  server.answer("Morphology", '{"forms": ["geht", 1, "ging"]}');
  expect(await llmLookupForms("der Gang", "de", config)).toEqual(["geht", "ging"]);
  expect(prompt()).toContain('German word "Gang"');
  // Forms may come as one text with commas, grouped by tense, or as a bare list.
  for (const forms of ['{"forms": "gehe, gehst"}', '{"forms": {"Präsens": ["gehe", "gehst"]}}', '["gehe", "gehst"]']) {
    server.answer("Morphology", forms);
    expect(await llmLookupForms("gehen", "de", config)).toEqual(["gehe", "gehst"]);
  }
  // Text under "error" must not pass for a form, even if it looks like one.
  server.answer("Morphology", '{"error": "gehe?"}');
  expect(await llmLookupForms("gehen", "de", config)).toEqual([]);
  for (const er of [
    '{"word": "Er", "pos": "PRON"}, {"word": " "}',
    '["Er", "PRON"]',
    '{"token": "Er", "pos": "PRON"}',
  ]) {
    server.answer("Tokenize", `{"tokens": [${er}]}`);
    expect(await llmTokenize("Er", "de", config)).toEqual({ tokens: [{ word: "Er", posCategory: "pronoun" }] });
  }
  server.answer("Tokenize", '{"tokens": ["Er"]}');
  expect((await llmTokenize("Er", "de", config)).tokens).toEqual([]);
  // This answer is prose: the braces stay as they are, and nothing is parsed as JSON.
  server.answer("Why?", "Because {x}.");
  expect(await askAboutSentence("Why?", "Er geht.", "en", config)).toBe("Because {x}.");
  expect(server.requests.at(-1)?.body.messages?.[0]?.content).toContain("Answer in English");
});

test.each(["de", "en", "fr", "es", "it", "pt", "nl"])(
  "a model that repeats its instructions has said nothing (%s)",
  async (language) => {
    // Each field is answered with what the prompt says of it.
    server.answer("dictionary", (asked) => {
      // Collects the field lines of the lookup prompt, including that of `nounInfo`, where a
      // condition stands between the name and the colon.
      const fields = [...asked.matchAll(/^- "(\w+)"[^:\n]*: (.*)$/gm)].map(([, name, text = ""]) => {
        // The description of `nounInfo` is already an object and goes in unquoted; the others
        // become JSON strings.
        return `"${name}": ${text.startsWith("{") ? text : JSON.stringify(text)}`;
      });
      return `{${fields.join()}}`;
    });
    await expect(llmLookup("WORD", language, "ja", config, "SENTENCE.")).rejects.toThrow("LLM_EMPTY_ANALYSIS");
    // Sends back the line of the prompt that is a JSON object by itself.
    server.answer("Conjugate", (asked) => /^\{.*\}$/m.exec(asked)?.[0] ?? "");
    expect(await llmConjugate("VERB", language, config)).toBeUndefined();
    server.answer("Morphology", (asked) => /\{.*\}$/.exec(asked)?.[0] ?? "");
    expect(await llmLookupForms("LEMMA", language, config)).toEqual([]);
    server.answer("analyst", (asked) => {
      const fields = [...asked.matchAll(/^- "(translation|structure)": (.*)$/gm)];
      return JSON.stringify([Object.fromEntries(fields.map(([, name, text]) => [name, text]))]);
    });
    await expect(llmAnalyze("ONE.", language, "ja", config)).rejects.toThrow("LLM_EMPTY_ANALYSIS");
  },
);

test("everything that a model is told: about German, and what is different in other languages", async () => {
  const told: string[] = [];
  let german: string[] | undefined;
  for (const { code, name } of BOOK_LANGUAGES.filter(({ level }) => level !== "reading")) {
    server.reset();
    // The lookup fails without "meaning" and the analysis without "translation", so this one reply
    // has to carry both.
    server.answer(/./, '{"word": "x", "meaning": "m", "translation": "t"}');
    await llmLookup("WORD", code, "ja", config, "SENTENCE.");
    await llmAnalyze("ONE. TWO.", code, "ja", config);
    await llmTokenize("SENTENCE.", code, config);
    await llmConjugate("VERB", code, config);
    await llmLookupForms("LEMMA", code, config);
    const prompts = server.requests.flatMap(({ body }) => body.messages!.map(({ content }) => content));
    const text = [buildBookChatSystemPrompt("TITLE", code, "ja"), ...prompts].join("\n");
    // With the name of the language replaced, lines that differ in nothing else count as the same.
    const lines = text.replaceAll(name, "LANGUAGE").split("\n");
    // In the first round `german` is still undefined, so every line is kept. Later languages add
    // just the lines that the first one doesn't have.
    told.push(`\n# ${name}`, ...lines.filter((line) => !german?.includes(line)));
    german ??= lines;
  }
  server.reset();
  server.answer("QUESTION", "ANSWER");
  for (const target of UI_LOCALE_IDS) await askAboutSentence("QUESTION?", "SENTENCE.", target, config);
  const questions = server.requests.flatMap(({ body }) => body.messages!.map(({ content }) => content));
  // The set writes a message once if it is the same for several target languages.
  told.push("\n# Answers", ...new Set(questions));
  await expect(`${told.join("\n").trim()}\n`).toMatchFileSnapshot("prompts.txt");
});
