/*
 * Tests the parts that run around the speech engine: loading voices, finding the sound data,
 * converting samples and describing errors. The native library is replaced by a class that notes
 * each model it is built with, so no real voice is needed.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { espeakDir } from "./espeakDir.ts";
import { describeError } from "./messages.ts";
import { floatToPcm16, realSynthCore } from "./realSynthCore.ts";

// A packaged app makes `espeakDir` look below `process.resourcesPath`.
vi.mock("electron", () => ({ app: { isPackaged: true } }));
const engines = vi.hoisted(() => [] as string[]);
vi.mock("sherpa-onnx-node", () => ({
  default: {
    OfflineTts: class {
      sampleRate = 100;
      constructor({ model }: { model: { vits: { model: string } } }) {
        engines.push(model.vits.model);
      }
      /**
       * One sample becomes two bytes of PCM, which tells spoken texts from skipped ones by length.
       */
      generate = () => ({ samples: [1], sampleRate: 100 });
    },
  },
}));

test("a voice is loaded once, and speaks whatever has a letter or a number in any script", () => {
  const [voice, other] = [mkdtempSync(join(tmpdir(), "voice-")), mkdtempSync(join(tmpdir(), "voice-"))] as const;
  const model = join(voice, "anna.onnx");
  writeFileSync(model, "");
  writeFileSync(join(other, "emil.onnx"), "");
  // The first four hold a letter or a number ("٣" is an Arabic digit) and give 2 bytes; the last
  // two hold neither and give 0.
  const texts = ["Ja.", "Да!", "はい", "٣", "* * *", "…"];
  const speeches = texts.map((text) => realSynthCore(text, voice, "sounds"));
  expect(speeches.map(({ pcm, sampleRate }) => [pcm.length, sampleRate])).toEqual([
    ...Array(4).fill([2, 100]),
    ...Array(2).fill([0, 100]),
  ]);
  // Six texts, but one entry: the engine is kept after the first.
  expect(engines).toEqual([model]);
  // Each voice is spoken with its own model.
  realSynthCore("Ja.", other, "sounds");
  expect(engines).toEqual([model, join(other, "emil.onnx")]);
  for (const folder of [voice, other]) rmSync(folder, { recursive: true });
});

test("an installed program brings the data of the sounds along", () => {
  // Plain Node has no `resourcesPath`, so it is set here and removed when the test ends.
  Object.assign(process, { resourcesPath: join(tmpdir(), "installed") });
  onTestFinished(() => void Reflect.deleteProperty(process, "resourcesPath"));
  expect(espeakDir).toThrow(join(tmpdir(), "installed", "espeak-ng-data"));
});

test("samples become 16-bit numbers, as loud in both directions", () => {
  // The scale is 32767 both ways, so -1 gives -32767 and not -32768. 0.5 gives 16383.5, rounded to
  // 16384; 1.5 is clamped to 1, and NaN becomes 0.
  const pcm = floatToPcm16([-1, -0.99999, 0.5, 1.5, 0, Number.NaN]);
  expect([...new Int16Array(pcm.buffer)]).toEqual([-32767, -32767, 16384, 32767, 0, 0]);
});

test("whatever the engine throws says something", () => {
  const cyclic: { self?: object } = {};
  cyclic.self = cyclic;
  // A property defined this way isn't enumerable, so `JSON.stringify` alone would show "{}".
  const hidden = Object.defineProperty({}, "code", { value: 7 });
  expect(describeError(new TypeError("no tokens"))).toMatch(/^TypeError: no tokens\n/);
  expect([hidden, {}, cyclic, 3, null].map(describeError)).toEqual([
    '{"code":7}',
    "[object Object]",
    "[object Object]",
    "3",
    "null",
  ]);
});
