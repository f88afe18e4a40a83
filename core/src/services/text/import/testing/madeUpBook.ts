import { LANGUAGES, paragraphsOf } from "../../testing/prose.ts";
import type { Block, Design } from "./printedPdf.ts";

/** Always the same numbers for the same seed, from 0 up to the given one. */
function chance(seed: number): (below: number) => number {
  let state = seed * 7919 + 13;
  return (below) => {
    state = (state * 48271) % 2147483647;
    return state % below;
  };
}

/** Three chapters of prose, with two of the things that a printer meets, in a design of their own. */
export function madeUpBook(seed: number): [Block[], Design] {
  const below = chance(seed);
  const oneOf = <Item>(items: readonly Item[]): Item => items[below(items.length)] as Item;
  const paragraphs = paragraphsOf(oneOf([LANGUAGES.English, LANGUAGES.German, LANGUAGES.French]), " ").slice(below(20));
  const words = paragraphs.join(" ").match(/\p{L}{3,9}(?= )/gu) ?? [];
  const some = (count: number) => Array.from({ length: count }, () => oneOf(words)).join(" ");
  const sentence = (length: number) => some(length).replace(/^./, (letter) => letter.toUpperCase());
  const rows = (count: number, row: () => string) => Array.from({ length: count }, row).join("\n");
  const prose = (): Block => ["prose", paragraphs[below(paragraphs.length)] ?? ""];
  let note = 0;
  const kinds: (() => Block[])[] = [
    () => [
      ["prose", `${sentence(12)}:`],
      ["verse", rows(4 + below(9), () => `${sentence(3 + below(3))},`)],
    ],
    () => [["quotation", `${sentence(20 + below(20))}.`]],
    () => {
      const mark = oneOf(["•", "–", "1.", "(a)"]);
      return Array.from({ length: 3 }, (_, at): Block => {
        const label = mark.replace("1", `${at + 1}`).replace("a", "abc".charAt(at));
        return ["list", `${label} ${some(2 + below(20))};`];
      });
    },
    () => {
      const columns = 2 + below(3);
      const cell = () => oneOf([some(1), some(1), `${below(2000)}`]);
      return [["options", rows(3 + below(6), () => Array.from({ length: columns }, cell).join("\u2003"))]];
    },
    () => [["options", rows(3, () => `-${oneOf(words).charAt(0)}\u2003${some(2 + below(25))}`)]],
    () => [["table", rows(3, () => `${some(2 + below(3))}\u2003${some(4 + below(9))}`)]],
    () => [["program", rows(3 + below(5), () => `${some(1)}(${below(99)}, "${some(1 + below(3))}");`)]],
    () => {
      note += 1;
      return [
        ["prose", `${sentence(9)},${"¹²³".charAt(note - 1)} ${some(20)}.`],
        ["note", `${note} ${sentence(3 + below(40))}.`],
      ];
    },
    () => [["section", sentence(2 + below(3))], prose()],
    () => [["prose", `${sentence(8)}—${some(8)}—${some(20)}.`]],
  ];
  const own = [oneOf(kinds), oneOf(kinds)];
  const chapters = Array.from({ length: 3 }, (_, at): Block[] => {
    note = 0;
    const parts = Array.from({ length: 4 + below(3) }, () => [
      ...Array.from({ length: 1 + below(5) }, prose),
      ...(note < 3 ? oneOf(own)() : []),
    ]);
    const title = oneOf([`${at + 1}. ${sentence(2)}`, sentence(2 + below(6))]);
    const opening: Block[] = below(2) ? [["opening", `${sentence(25)}.`]] : [];
    return [["chapter", title], ...opening, ...parts.flat()];
  });
  const head = sentence(3);
  return [
    chapters.flat(),
    {
      columns: oneOf([1, 1, 2]),
      isJustified: below(4) > 0,
      indent: oneOf([0, 10, 18, 24]),
      hasSoftHyphens: below(5) === 0,
      headOf: oneOf([() => head, (page: number) => `${head} ${page}`, (page: number) => `${page}`]),
      footOf: oneOf([() => "", (page: number) => `${page}`]),
    },
  ];
}
