import { chapter, container, epub } from "#core/text/import/testing/bookFiles.ts";

const VOCABULARY = 20_000;
const WORDS_PER_SENTENCE = 28;
const CHAPTER_CHARS = 15_000;

/** How a language is written, as far as it matters for lines, pages and fonts. */
interface Writing {
  code: string;
  /**
   * The parts that words are made of, the most frequent first. A word takes one of each list, in this order, once or
   * again.
   */
  parts: readonly string[][];
  mostParts: number;
  blank: string;
  comma: string;
  fullStop: string;
}

const between = (first: string, last: string) => {
  const start = first.charCodeAt(0);
  return Array.from({ length: last.charCodeAt(0) - start + 1 }, (_, at) => String.fromCharCode(start + at));
};

export const WRITINGS = {
  english: {
    code: "en",
    parts: ["t n s r h d l w m c f g p b k v st th br ch tr sh pl".split(" "), "e a o i u ea ou y".split(" ")],
    mostParts: 6,
    blank: " ",
    comma: ",",
    fullStop: ".",
  },
  japanese: {
    code: "ja",
    parts: [between("一", "俀"), between("ぁ", "ん")],
    mostParts: 4,
    blank: "",
    comma: "、",
    fullStop: "。",
  },
  devanagari: {
    code: "hi",
    parts: [between("क", "ह"), between("ा", "्")],
    mostParts: 6,
    blank: " ",
    comma: ",",
    fullStop: "।",
  },
} satisfies Record<string, Writing>;

/** An EPUB with a real spread of words: some in each sentence, most hardly ever. Another book for each title. */
export function writeBook(title: string, { code, parts, ...writing }: Writing, characters: number): Uint8Array {
  let state = Array.from(title).reduce((sum, letter) => sum * 31 + letter.charCodeAt(0), 7) % 2_147_483_647;
  const random = () => {
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
  /** Picks an index below `count`. The first ones are by far the most frequent. */
  const rank = (count: number) => Math.floor(count ** random()) - 1;
  const vocabulary = Array.from({ length: VOCABULARY }, (_, at) => {
    const length = 2 + Math.floor(random() * (writing.mostParts - 1) * Math.min(1, at / 200));
    return Array.from({ length }, (_, part) => {
      const choices = parts[part % parts.length] as string[];
      return choices[rank(choices.length + 1)] ?? choices[0];
    }).join("");
  });
  const sentence = () => {
    const words = Array.from({ length: 3 + Math.floor(random() * WORDS_PER_SENTENCE) }, () => {
      return vocabulary[rank(VOCABULARY)] + (random() < 0.08 ? writing.comma : "");
    });
    const text = words.join(writing.blank);
    return text.charAt(0).toUpperCase() + text.slice(1) + writing.fullStop;
  };

  const files: Record<string, string> = {};
  for (let written = 0, number = 1; written < characters; number += 1) {
    let body = `<h1>${number}</h1>`;
    const end = Math.min(CHAPTER_CHARS, characters - written);
    while (body.length < end) {
      body += `<p>${Array.from({ length: 1 + Math.floor(random() * 9) }, sentence).join(writing.blank)}</p>`;
    }
    written += body.length;
    files[`${number}.xhtml`] = chapter(body);
  }
  const names = Object.keys(files);
  const items = names.map((name) => `<item id="c${name}" href="${name}" media-type="application/xhtml+xml"/>`);
  const opf = `<package><metadata><title>${title}</title><language>${code}</language></metadata>
    <manifest>${items.join("")}</manifest>
    <spine>${names.map((name) => `<itemref idref="c${name}"/>`).join("")}</spine></package>`;
  return epub({ "META-INF/container.xml": container("book.opf"), "book.opf": opf, ...files });
}
