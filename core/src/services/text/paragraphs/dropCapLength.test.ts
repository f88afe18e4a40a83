import { expect, test } from "vitest";
import { dropCapLength, largeInitialLength } from "./dropCapLength.ts";

test.each([
  ["It was late when the ferry came in.", 1],
  ["“Who is there?” asked the old man.", 2],
  ["« Qui est là ? » demanda le vieil homme.", 3],
  ["E\u0301tonné, il regarda autour de lui.", 2],
  ["1912 was a cold year for all of them.", 0],
  ["كان الوقت متأخرا عندما وصلت العبارة إلى الميناء.", 0],
  ["BY ANNA FOX", 0],
])("the initial of %j takes %i units", (text, length) => {
  expect(dropCapLength(text)).toBe(length);
});

test("a single line and verse have no large initial", () => {
  const paragraph = "It was late when the ferry came in, and nobody stood on the quay but an old man.";
  const texts = [
    "By Anna Fox.",
    "天下大事，分久必合。\n",
    paragraph,
    "HANNA:\nWho is there?",
    "O rose, thou art sick! The invisible worm that flies in the night,\nIn the howling storm, has found out thy bed.",
  ];
  expect(texts.map(largeInitialLength)).toEqual([0, 0, 1, 0, 0]);
});
