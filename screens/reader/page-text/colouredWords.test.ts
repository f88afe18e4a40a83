import { expect, test } from "vitest";
import type { PosCategory } from "#core/data/vocabulary/partsOfSpeech.ts";
import { colouredWords } from "./colouredWords.ts";

test.each<[display: string, text: string, tokens: string, found: string[]]>([
  ["Ja. Er ging — «Komm!»", "Er ging — «Komm!»", "Er ging Komm", ["Er", "ging", "Komm"]],
  ["L’homme n'a rien dit.", "L’homme n'a rien dit.", "L'homme n' a dit", ["L’homme", "n'a", "dit"]],
  [
    "À l’heure où il s’accoudait.",
    "À l’heure où il s’accoudait.",
    "à l' heure où il s' accoudait",
    ["À", "l’heure", "où", "il", "s’accoudait"],
  ],
  ["Er sah die Diele an.", "Er sah die Diele an.", "Er le sah Diele an", ["Er", "sah", "Diele", "an"]],
  ["Er schlief. Sie ging.", "Er schlief.", "Er schlief ging", ["Er", "schlief"]],
  ["A man talks about it.", "A man talks about it.", "a man about", ["A", "man", "about"]],
  ["Er dankt Anna an der Tür.", "Er dankt Anna an der Tür.", "Er an der", ["Er", "an", "der"]],
  ["Er ging zum See.", "Er ging zum See.", "Er ging zu m See", ["Er", "ging", "zu", "m", "See"]],
])("in %j, the words of a model are found where they stand", (display, text, words, found) => {
  const tokens = words.split(" ").map((word) => ({ word, posCategory: "noun" as PosCategory }));
  const coloured = colouredWords({ display, pageDisplayStart: 100 }, { paragraphIndex: 0, text, tokens });
  expect(coloured.map(({ start, end }) => display.slice(start - 100, end - 100))).toEqual(found);
});
