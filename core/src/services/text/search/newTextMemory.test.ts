import { expect, test } from "vitest";
import type { EnrichedSentence } from "../sentences/sentences.ts";
import { newTextMemory } from "./newTextMemory.ts";

test("who listens late hears everything, in its order", () => {
  const heard: string[] = [];
  const portion = (displayText: string) => [{ displayText } as EnrichedSentence];
  const text = newTextMemory();
  text.add(portion("one"));
  text.tellText({
    add: (sentences) => heard.push(...sentences.map(({ displayText }) => displayText)),
    end: () => heard.push("end"),
    drop: () => heard.push("drop"),
  });
  text.add(portion("two"));
  text.end();
  text.drop();
  expect(heard).toEqual(["one", "two", "end", "drop"]);
  // A book's sentences aren't kept once they were told.
  text.tellText({ add: () => heard.push("again"), end: () => heard.push("again"), drop: () => heard.push("again") });
  expect(heard).toHaveLength(4);
});
