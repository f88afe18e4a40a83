import { expect, test } from "vitest";
import { resolveBookToc } from "./chapters/detectToc.ts";
import { setHeadingPlaces } from "./chapters/headingPlaces.ts";
import { enrichText } from "./enrichment/enrichText.ts";
import { parseFile } from "./import/parseFile.ts";
import { buildClassifiedParagraphsFromSentences } from "./paragraphs/classifiedParagraphs.ts";
import { FILLER } from "./sentences/authorsMarks.ts";
import { LANGUAGES, paragraphsOf, WITHOUT_BLANKS, wrapped } from "./testing/prose.ts";

/** Books as their readers see them: ">" stands before a heading that begins a page, "=" before another one. */
const ENGLISH = `
= The Lamp on the Quay

by Anna Fox

CONTENTS

        I.   The Ferry
        II.  What the Captain Wrote
        III. Home

> CHAPTER I

= THE FERRY

        “Who sails by night
        must trust the light.”

PROSE

He sang, as he did each night when the boats were in and the wind had gone down:

        The lamp is low, the boats are in,
          The wind has gone to bed;
        And who would go to sea again
          Must wake the wind instead.

“Stop that,” said Dr. Hill--he had come down the steps without a sound--“or you will wake more than the wind.”[1]

“Whom?”

[1] A saying of the islands, where nobody whistles on board of a ship, neither by day nor at night.

       *       *       *       *       *

He had these things with him, and no others, when he came to the quay on that last evening:

        1. a lamp,
        2. a coat that had been his brother’s,
        3. a letter.

> CHAPTER II

= WHAT THE CAPTAIN WROTE

_The Quay, 3 March._

DEAR SIR,

PROSE

These are the boats that came in this week, and what each of them had on board:

        Monday       Anna       12 barrels
        Tuesday      Swallow     3 barrels
        Thursday     Hope        none

> CHAPTER III

= HOME

PROSE

THE END`;

const GERMAN = `
= Die Lampe am Kai

= Erstes Kapitel

= Die Fähre

PROSE

Der Alte sang, wie er es jede Nacht tat, wenn die Boote im Hafen lagen und der Wind sich gelegt hatte:

        Die Lampe brennt, die Boote ruhn,
          Der Wind ist schlafen gegangen,
        Und wer zur See will, hat zu tun
          Mit Rudern und mit Stangen.

»Hören Sie auf«, sagte Dr. Hügel, der ohne ein Geräusch die Treppe herabgekommen war, »Sie wecken noch mehr als den Wind.«

»Wen?«

»Den 3. Mann, z. B.«, sagte er und lachte.

                              * * *

Am Abend war er wieder da.

> Zweites Kapitel

= Was der Kapitän schrieb

PROSE

> Drittes Kapitel

= Heimkehr

PROSE`;

const FRENCH = `
= LA LAMPE DU QUAI

= PREMIÈRE PARTIE

= I

PROSE

Il chantait, comme chaque nuit quand les bateaux étaient rentrés et que le vent était tombé :

        La lampe est basse et les bateaux
          Sont rentrés de la mer ;
        Le vent s’endort au bord de l’eau,
          Et la nuit est amère.

— Taisez-vous ! dit M. Colline, qui était descendu sans bruit. Vous allez réveiller plus que le vent (1).

— Qui ?

(1) Dicton des îles, où personne ne siffle à bord d’un bateau, ni le jour ni la nuit.

> II

PROSE

> DEUXIÈME PARTIE

= I

PROSE

> II

PROSE`;

const RUSSIAN = `
= Лампа на причале

= ЧАСТЬ ПЕРВАЯ

= Глава 1. Паром

PROSE

Он пел, как пел каждую ночь, когда лодки уже возвращались домой и ветер стихал:

          Горит огонь, и лодки спят,
          И ветер лёг у вод...

— Перестаньте, — сказал г. Холм, — вы разбудите не только ветер [1].

— Кого?

> Глава 2. Письмо

PROSE

> ЧАСТЬ ВТОРАЯ

= Глава 3. Дома

PROSE

> ПРИМЕЧАНИЯ

[1] Поговорка островов, где никто не свистит на борту корабля, ни днём, ни ночью.`;

const CHINESE = `
= 码头上的灯

作者：狐安

内容简介：

一个老人，一盏灯。

> 第一卷 秋

= 第一章 渡船

PROSE

老人唱道：

灯儿低，船儿归，

风儿已入睡。

“别唱了！”船长说，“你会把风吵醒的……”

1912年3月，他走了。

> 第二章 船长的信

PROSE

> 第二卷 冬

= 第三章 回家

PROSE`;

const JAPANESE = `
= 波止場のランプ

狐あんな

> 一　船

PROSE

老｜船長《せんちょう》は歌《うた》った。

「やめろ」

と彼は言った。

> 二　手紙

PROSE

> 三　家

PROSE

底本：「狐あんな全集」港書房`;

interface Setting {
  /** How a paragraph is written. */
  write: (paragraph: string) => string;
  between: string;
}

const SETTINGS: Record<string, Setting> = {
  "wrapped, with blank lines": { write: (it) => wrapped(it, 72).join("\n"), between: "\n\n" },
  "on one line each, with blank lines": { write: (it) => it, between: "\n\n" },
  "wrapped and indented": { write: (it) => `    ${wrapped(it, 68).join("\n")}`, between: "\n" },
  "wrapped within words": {
    write: (it) =>
      `   ${wrapped(it, 60)
        .join("\n")
        .replace(/\n(\p{L}{4})(?=\p{L}{5})/gu, " $1-\n")}`,
    between: "\n",
  },
};
const CHINESE_SETTINGS: Record<string, Setting> = {
  indented: { write: (it) => `　　${it}`, between: "\n" },
  "in lines of 35 characters": {
    write: (it) => `　　${it}`.match(/.{1,35}[，。？！：”…]*/g)?.join("\n") ?? "",
    between: "\n",
  },
  "between blank lines": { write: (it) => it, between: "\n\n" },
};
const JAPANESE_SETTINGS: Record<string, Setting> = {
  "indented, but for speech": { write: (it) => (it.startsWith("「") ? it : `　${it}`), between: "\n" },
};

const BOOKS: [string, string, string[], Record<string, Setting>, string[]][] = [
  [
    "eng",
    ENGLISH,
    paragraphsOf(LANGUAGES.English, " "),
    SETTINGS,
    ["CHAPTER I THE FERRY", "CHAPTER II WHAT THE CAPTAIN WROTE", "CHAPTER III HOME"],
  ],
  [
    "deu",
    GERMAN,
    paragraphsOf(LANGUAGES.German, " "),
    SETTINGS,
    ["Erstes Kapitel Die Fähre", "Zweites Kapitel Was der Kapitän schrieb", "Drittes Kapitel Heimkehr"],
  ],
  [
    "fra",
    FRENCH,
    paragraphsOf(LANGUAGES.French, " "),
    SETTINGS,
    ["PREMIÈRE PARTIE /", "I", "II", "DEUXIÈME PARTIE /", "I", "II"],
  ],
  [
    "rus",
    RUSSIAN,
    paragraphsOf(LANGUAGES.Russian, " "),
    SETTINGS,
    ["ЧАСТЬ ПЕРВАЯ /", "Глава 1. Паром", "Глава 2. Письмо", "ЧАСТЬ ВТОРАЯ /", "Глава 3. Дома", "ПРИМЕЧАНИЯ"],
  ],
  [
    "cmn",
    CHINESE,
    paragraphsOf(WITHOUT_BLANKS.Chinese, ""),
    CHINESE_SETTINGS,
    ["第一卷 秋 /", "第一章 渡船", "第二章 船长的信", "第二卷 冬 /", "第三章 回家"],
  ],
  ["jpn", JAPANESE, paragraphsOf(WITHOUT_BLANKS.Japanese, ""), JAPANESE_SETTINGS, ["一　船", "二　手紙", "三　家"]],
];

const isParagraph = (block: string) => !/^(?:[>=] | {2})/.test(block);

function printed(blocks: readonly string[], { write, between }: Setting): string {
  return blocks.reduce((above, block, at) => {
    const isNext = isParagraph(block) && isParagraph(blocks[at - 1] ?? "");
    const gap = block.startsWith("> ") ? "\n\n\n\n" : isNext ? between : "\n\n";
    return above + gap + (isParagraph(block) ? write(block) : block.replace(/^[>=] /, ""));
  }, "");
}

test.each(
  BOOKS.flatMap(([iso3, book, prose, settings, contents]) =>
    Object.entries(settings).map(([name, setting]) => ({ iso3, name, book, prose, setting, contents })),
  ),
)("a book in $iso3 with paragraphs $name", ({ iso3, book, prose, setting, contents }) => {
  const [front = "", ...parts] = book.trim().split("PROSE");
  const blocks = [front, ...parts.flatMap((part, at) => [...prose.slice(at * 20 + 1, at * 20 + 20), part])]
    .join("\n\n")
    .trim()
    .split(/\n{2,}/);
  const { text, toc, setApart } = parseFile("x.txt", new TextEncoder().encode(printed(blocks, setting)));
  const stored = resolveBookToc(text, toc, iso3, setApart);
  expect(stored.map(({ title, level }) => (level === 0 ? `${title} /` : title))).toEqual(contents);

  const chapters = { stored, manual: [] };
  setHeadingPlaces(text, chapters);
  const sentences = [...enrichText(text, chapters)].flat();
  const pageStarts = new Set(sentences.filter((one) => one.isChapterHeading).map(({ paragraphIdx }) => paragraphIdx));
  const seen = buildClassifiedParagraphsFromSentences(sentences).map(({ type, drawn, paragraphIdx }) => {
    const shown = drawn.replaceAll(FILLER, "").replaceAll("\u00A0", " ").trimEnd();
    const sign = pageStarts.has(paragraphIdx) ? "> " : type === "heading" ? "= " : "";
    return sign + shown;
  });
  // The page has its own indents.
  expect(seen).toEqual(blocks.map((block) => block.replace(/^ +/gm, "").replace(/ +/g, " ")));
});
