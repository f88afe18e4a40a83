import { strToU8 } from "fflate";
import { expect, test } from "vitest";
import { parseFile } from "./parseFile.ts";
import { container, epub, PNG, picture } from "./testing/bookFiles.ts";

const RAIN = "The rain had not stopped for days, and nobody went out any more. ".repeat(40).trim();

/** The pages of a book with what is read on them. */
const PAGES: [file: string, markup: string, text: string][] = [
  ["text/cover.xhtml", '<svg><title>Cover</title><image href="../images/lamp.jpg"/></svg>', ""],
  [
    "text/one.xhtml",
    `<h2><span epub:type="pagebreak" title="7">7</span>1</h2>
     <h3 id="ferry">The Ferry &amp; the <i>Lamp</i></h3>
     <p><img src="o.png" alt="O"/>nce upon a time,<a href="../notes/notes.xhtml#n1"><sup>1</sup></a> there was
        an <em>old</em> man.<!-- Or was there? --></p>
     <blockquote class="verse"><p>The lamp is low,<br/>the boats are in.</p></blockquote>
     <p hidden="">Nobody reads this.</p><script>if (a < b) run("<p>");</script>
     <table><caption>Boats</caption><tr><th>Day</th><th>Boat</th></tr><tr><td>Monday</td><td>Anna</td></tr></table>
     <p>${RAIN}</p>`,
    `1\nThe Ferry &amp; the Lamp\n\nOnce upon a time,1 there was an old man.\n\nThe lamp is low,\nthe boats are in.\n\nBoats\n\nDay Boat\n\nMonday Anna\n\n${RAIN}`,
  ],
  [
    "text/tw\u00f6.xhtml",
    `<h2><div>2</div><div>The Letter</div></h2>
     <ul><li>a lamp,</li><li>a coat,<ol><li>torn</li></ol></li></ul><hr/>
     <dl><dt>Quay</dt><dd>Where boats lie.</dd></dl>
     <pre>$ ferry\n  --late</pre><p>${RAIN}</p>
     <h4 id="answer">An Answer</h4><p>&nbsp;</p><p>“No.”</p>`,
    `2\n\nThe Letter\n\na lamp,\n\na coat,\n\ntorn\n\nQuay\n\nWhere boats lie.\n\n$ ferry\n\u00a0\u00a0--late\n\n${RAIN}\n\nAn Answer\n\n“No.”`,
  ],
  ["text/three.xhtml", `<h2>3</h2><p class="title"><a id="home"></a>Home</p><p>${RAIN}</p>`, `3\n\nHome\n\n${RAIN}`],
  [
    "notes/notes.xhtml",
    `<h2 id="notes">Notes</h2><p id="n1">1. <ruby>昔<rp>(</rp><rt>むかし</rt><rp>)</rp></ruby>, as they say.</p><p>${RAIN}</p>`,
    `Notes\n\n1. 昔, as they say.\n\n${RAIN}`,
  ],
];
const TEXT = PAGES.map(([, , text]) => text).join("\n\n");
const CONTENTS: [title: string, link: string, text: string][] = [
  ["1 The Ferry & the Lamp", "text/one.xhtml#ferry", "1\nThe Ferry"],
  ["2 The Letter", "text/tw%C3%B6.xhtml", "2\n\nThe Letter"],
  ["3 Home", "text/three.xhtml#home", "3\n\nHome"],
  ["Notes", "notes/notes.xhtml#notes", "Notes"],
];

/** As the book's own contents have them: the last one has another name there. */
const LAST = "Sources";
const LISTED = CONTENTS.map(([title, link]) => [title === "Notes" ? LAST : title.replace("&", "&amp;"), link]);

const page = (markup: string) =>
  `<?xml version="1.0" encoding="utf-8"?><!DOCTYPE html><html><head><title>x</title></head><body>${markup}</body></html>`;
const item = (id: string, href: string, type = "application/xhtml+xml", more = "") =>
  `<item id="${id}" href="${href}" media-type="${type}" ${more}/>`;
const OPF = `<?xml version="1.0"?><package xmlns:dc="d">
  <metadata>
    <dc:title>1901</dc:title><dc:creator>Anna Fox</dc:creator><dc:language>en</dc:language>
    <meta name="generator" content="navy"/><meta name="cover" content="lamp"/>
  </metadata>
  <manifest>
    ${item("navy", "images/navy-cover.png", "image/png")}${item("lamp", "images/lamp.jpg", "image/jpeg")}
    ${item("ncx", "toc.ncx", "application/x-dtbncx+xml")}${item("nav", "nav.xhtml")}
    ${PAGES.map(([file], at) => item(`p${at}`, file)).join("")}
  </manifest>
  <spine toc="ncx">${PAGES.map((_, at) => `<itemref idref="p${at}"/>`).join("")}</spine></package>`;
const LAMP = picture("\xff\xd8\xff\xc0\0\x11\x08\0\x01\0\x01", 2048);
const FILES = {
  "META-INF/container.xml": container("EPUB/lamp/book.opf"),
  "EPUB/lamp/book.opf": OPF,
  "EPUB/lamp/images/lamp.jpg": LAMP,
  "EPUB/lamp/images/navy-cover.png": PNG,
  // Some systems write the two dots apart from their letter.
  ...Object.fromEntries(PAGES.map(([file, markup]) => [`EPUB/lamp/${file.normalize("NFD")}`, page(markup)])),
};

test.each<[string, Record<string, string>, string]>([
  [
    "for older readers",
    {
      "toc.ncx": `<ncx><docTitle><text>The Lamp</text></docTitle><navMap>${LISTED.map(
        ([title, link]) =>
          `<navPoint><navLabel><text>${title}</text></navLabel><content src="${link}"></content></navPoint>`,
      ).join("")}</navMap>
      <pageList><pageTarget><navLabel><text>7</text></navLabel><content src="text/one.xhtml"/></pageTarget></pageList></ncx>`,
    },
    LAST,
  ],
  [
    "of an EPUB 3",
    {
      "nav.xhtml": page(`<nav epub:type="landmarks"><ol><li><a href="text/cover.xhtml">Cover</a></li></ol></nav>
        <nav epub:type="toc"><ol>${LISTED.map(([title, link]) => `<li><a href="${link}">${title}</a></li>`).join(
          "",
        )}</ol></nav>`),
    },
    LAST,
  ],
  ["that only its headings tell", {}, "Notes"],
])("a whole EPUB, with contents %s", (_which, contents, last) => {
  const files = Object.fromEntries(Object.entries(contents).map(([path, source]) => [`EPUB/lamp/${path}`, source]));
  expect(parseFile("lamp.epub", epub({ ...FILES, ...files }))).toEqual({
    text: TEXT,
    title: "1901",
    author: "Anna Fox",
    declaredLanguage: "en",
    cover: { data: LAMP, ext: "jpg" },
    setApart: [TEXT.indexOf("Home")],
    toc: CONTENTS.map(([title, , text]) => ({
      title: title === "Notes" ? last : title,
      level: 1,
      charOffset: TEXT.indexOf(`\n\n${text}`) + 2,
    })),
  });
});

test("the same book as a web page", () => {
  const markup = PAGES.map(([, source]) => `<div>${source}</div>`).join("\n");
  const book = parseFile("lamp.html", strToU8(page(markup)));
  expect(book.text).toBe(TEXT.trimStart());
  expect(book.toc).toEqual(
    CONTENTS.map(([title, , text]) => ({ title, level: 1, charOffset: book.text.indexOf(text) })),
  );
});
