import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { setApiOrigin } from "#core/base/registry/apiOrigin.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import { type ModelServer, type Reply, startModelServer } from "#e2e/model-server/startModelServer.ts";
import type { TranslationConfig } from "../types.ts";
import { capabilityProbes, probeTargetLanguage } from "./capabilityProbes.ts";
import { type ProbeState, runCapabilityTest } from "./runCapabilityTest.ts";

let server: ModelServer;
let config: TranslationConfig;

beforeAll(async () => {
  vi.spyOn(console, "info").mockReturnValue();
  setApiOrigin("https://api.corvane.test");
  installMemoryPlatform();
  server = await startModelServer();
  config = { provider: "custom", apiKeys: { custom: "key" }, model: "m", customEndpoint: server.openAiEndpoint };
});
beforeEach(() => server.reset());
afterAll(() => server.close());

const WORD = '{"word": "Ungeziefer", "meaning": "害虫"}';
const SENTENCE = '{"sentences": [{"translation": "一天早晨"}]}';
const NOBODY: Reply = { status: 401, message: "no such key" };

test.each<[string, [lookup: string | Reply, analysis: string | Reply, chat: string | Reply], string, string[]]>([
  ["bare JSON is good", [WORD, SENTENCE, "因为"], "ok", ["good", "good", "good"]],
  ["JSON after prose can be used", [`Sure! ${WORD}`, SENTENCE, "因为"], "ok", ["usable", "good", "good"]],
  ["JSON before prose, too", [`${WORD} Bye.`, SENTENCE, "因为"], "ok", ["usable", "good", "good"]],
  ["no JSON is weak, and the rest is still asked", ["no idea", SENTENCE, " "], "weak", ["weak", "good", "weak"]],
  ["a later failure is one of this request", [WORD, NOBODY, "因为"], "weak", ["good", "unreachable", "good"]],
  ["a first failure ends it", [NOBODY, SENTENCE, "因为"], "fail", ["unreachable", "notRun", "notRun"]],
  ["so does an empty body", [WORD, { body: "" }, "因为"], "empty", ["good", "empty", "notRun"]],
])("%s", async (_name, [lookup, analysis, chat], overall, verdicts) => {
  server.answer("Word:", lookup);
  server.answer("Analyze these", analysis);
  server.answer("Question:", chat);
  const shown: ProbeState[][] = [];
  expect(await runCapabilityTest(capabilityProbes("chat"), config, "zh", (states) => shown.push(states))).toBe(overall);
  expect(shown.at(-1)?.map(({ verdict }) => verdict)).toEqual(verdicts);
  expect(shown[0]?.map(({ verdict }) => verdict)).toEqual(["sending", "queued", "queued"]);
});

test("what a model has said in its test can be read, also where it is of no use", async () => {
  server.answer("Word:", WORD);
  server.answer("Analyze these", "no idea");
  server.answer("Tokenize", '{"tokens": [{"word": "Er", "pos": "PRON"}, {"word": "kam", "pos": "VERB"}]}');
  let shown: ProbeState[] = [];
  await runCapabilityTest(capabilityProbes("coloring"), config, "zh", (states) => {
    shown = states;
  });
  expect(shown.map(({ raw }) => raw)).toEqual([WORD, "no idea", "Er/PRONOUN kam/VERB"]);
  expect(shown.filter(({ ms }) => !Number.isInteger(ms))).toEqual([]);
});

test("a model is asked for the language that the texts of the test promise", async () => {
  server.answer(/./, WORD);
  await runCapabilityTest(capabilityProbes("coloring"), config, probeTargetLanguage("ru"), () => {});
  expect(JSON.stringify(server.requests[0]?.body)).toContain("into Russian");
  expect((["de", "zh", "zh-HK", "ja"] as const).map(probeTargetLanguage)).toEqual(["zh", "zh", "zh-HK", "ja"]);
});
