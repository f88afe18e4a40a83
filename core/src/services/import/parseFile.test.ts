/*
 * Feeds parseFile with books made in memory and checks the text, details, cover and chapters that
 * come out, or the message of the refusal. The EPUBs are zipped from plain records of path and
 * content, so a test can swap one entry or spoil single bytes of the archive. The last table goes
 * to htmlToText directly, one markup rule to a row.
 */
import { strToU8, type Zippable, zipSync } from "fflate";
import { expect, test } from "vitest";
import { htmlToText } from "./htmlToText.ts";
import { UnpackedTooLargeError } from "./importErrors.ts";
import { parseFile } from "./parseFile.ts";

/**
 * Long enough for a book to count as having text; a chapter that holds just "Kurz" is refused
 * below. The trim matters because the expected text has no space before a paragraph's end.
 */
const FILLER = "Der Fuchs lief durch den Wald und suchte den Weg nach Hause. ".repeat(5).trim();
const PNG = Uint8Array.of(0x89, 0x50);

const container = (opf: string) => `<container><rootfiles><rootfile full-path="${opf}"/></rootfiles></container>`;
const chapter = (body: string) => `<html><head><title>x</title></head><body>${body}</body></html>`;

function epub(files: Record<string, string | Uint8Array>): Uint8Array {
  const entries: Zippable = {};
  for (const [path, content] of Object.entries(files)) {
    entries[path] = typeof content === "string" ? strToU8(content) : content;
  }
  return zipSync(entries);
}

/**
 * Full of small traps: the package path is percent-encoded, the cover lies outside the package's
 * folder, the spine names an item that doesn't exist, and the contents point to a missing anchor
 * and a missing file.
 */
const EPUB_2 = {
  "META-INF/container.xml": container("OEBPS/my%20book.opf"),
  "OEBPS/my book.opf": `<?xml version="1.0"?>
    <package xmlns:dc="d" xmlns:opf="o">
      <metadata>
        <dc:title>Wald &amp; Wiese</dc:title>
        <dc:creator opf:role="aut">Anna Fuchs</dc:creator><dc:creator>Zweite</dc:creator>
        <dc:identifier>42</dc:identifier><dc:identifier opf:scheme="ISBN">978-3</dc:identifier>
        <meta name="cover" content="pic"/>
      </metadata>
      <manifest>
        <item id="c1" href="text/one.xhtml" media-type="application/xhtml+xml"/>
        <item id="c2" href="text/two.xhtml" media-type="application/xhtml+xml"/>
        <item id="pic" href="../images/1.png" media-type="image/png"/>
        <item id="ncx" href="toc.ncx" media-type="application/x-dtbncx+xml"/>
      </manifest>
      <spine toc="ncx"><itemref idref="c1"/><itemref idref="gone"/><itemref idref="c2"/></spine>
    </package>`,
  "OEBPS/toc.ncx": `<ncx><navMap>
      <navPoint><navLabel><text>Eins</text></navLabel><content src="text/one.xhtml"/></navPoint>
      <navPoint><navLabel><text>Zwei</text></navLabel><content src="text/two.xhtml#gone"/>
        <navPoint><navLabel><text>Drei</text></navLabel><content src="text/two.xhtml#three"/></navPoint>
      </navPoint>
      <navPoint><navLabel><text>Fort</text></navLabel><content src="nowhere.xhtml"/></navPoint>
    </navMap></ncx>`,
  "OEBPS/text/one.xhtml": chapter(`<h1>Eins</h1><p>${FILLER}</p>`),
  "OEBPS/text/two.xhtml": chapter(`<h1>Zwei</h1><p>${FILLER}</p><h2><a id="three"></a>Drei</h2><p>Ende.</p>`),
  "images/1.png": PNG,
};

/**
 * Here the package elements carry a prefix, and properties tell things apart: "b" is the cover
 * although "a" is the first image, and the contents are the "toc" nav although the landmarks come
 * before it.
 */
const EPUB_3 = {
  "META-INF/container.xml": container("book.opf"),
  "book.opf": `<opf:package xmlns:opf="o">
      <opf:metadata><title>Wald</title><identifier>urn:isbn:978-4</identifier></opf:metadata>
      <opf:manifest>
        <opf:item id="c1" href="1.xhtml" media-type="application/xhtml+xml"/>
        <opf:item id="t" href="contents.xhtml" properties="nav" media-type="application/xhtml+xml"/>
        <opf:item id="a" href="a.jpg" media-type="image/jpeg"/>
        <opf:item id="b" href="b.webp" properties="cover-image" media-type="image/webp"/>
      </opf:manifest>
      <opf:spine><opf:itemref idref="c1"/></opf:spine>
    </opf:package>`,
  "contents.xhtml": `<html><body>
      <nav epub:type="landmarks"><ol><li><a href="1.xhtml">Anfang</a></li></ol></nav>
      <nav epub:type="toc"><ol>
        <li><span>Teil I</span><ol><li><a href="1.xhtml#k"><span>1.</span> Der <i>Wald</i></a></li></ol></li>
      </ol></nav></body></html>`,
  "1.xhtml": chapter(`<section id="k"><h1>1. Der Wald</h1><p>${FILLER}</p></section>`),
  "a.jpg": PNG,
  "b.webp": PNG,
};

/**
 * Pairs each chapter with the line of text at its offset, so an offset that is off by even one
 * character shows.
 */
const textAt = ({ text, toc }: ReturnType<typeof parseFile>) =>
  toc?.map(({ title, level, charOffset }) => [title, level, text.slice(charOffset).split("\n")[0]]);

test("an EPUB 2 gives its text, details, cover and chapters", () => {
  const book = parseFile("x.epub", epub(EPUB_2));
  expect(book).toMatchObject({
    text: `Eins\n\n${FILLER}\n\nZwei\n\n${FILLER}\n\nDrei\n\nEnde.`,
    title: "Wald & Wiese",
    author: "Anna Fuchs",
    isbn: "978-3",
    cover: { data: PNG, ext: "png" },
  });
  // "Zwei" has an anchor that doesn't exist and falls back to the start of its file, while "Fort"
  // is left out with its missing file. "Drei" is nested, hence level 2.
  expect(textAt(book)).toEqual([
    ["Eins", 1, "Eins"],
    ["Zwei", 1, "Zwei"],
    ["Drei", 2, "Drei"],
  ]);
});

test("an EPUB 3 is understood by the properties in its manifest", () => {
  const book = parseFile("x.epub", epub(EPUB_3));
  // The image bytes are the same in both books, so "webp" can't come from the data.
  expect(book).toMatchObject({ title: "Wald", isbn: "978-4", cover: { data: PNG, ext: "webp" } });
  // "Teil I" links nowhere and gives no chapter, but still counts as a level above its child.
  expect(textAt(book)).toEqual([["1. Der Wald", 2, "1. Der Wald"]]);
});

test("a damaged chapter is left out, the others stay", () => {
  const bytes = epub(EPUB_2);
  const name = Buffer.from(bytes).indexOf("OEBPS/text/one.xhtml");
  // The first match is the name in the entry's own header. It is 20 bytes long, so the 40 bytes
  // after it are overwritten, which is packed data; the directory at the archive's end stays whole
  // and the other entries can still be found.
  bytes.fill(0xff, name + "OEBPS/text/one.xhtml".length, name + 60);
  expect(textAt(parseFile("x.epub", bytes))).toEqual([
    ["Zwei", 1, "Zwei"],
    ["Drei", 2, "Drei"],
  ]);
});

test("entities that a document defines itself are not expanded", () => {
  // Expanded, &b; would be 30 letters: three times the ten of &a;. The title has to keep the
  // reference as written.
  const bomb = `<!DOCTYPE x [<!ENTITY a "aaaaaaaaaa"><!ENTITY b "&a;&a;&a;">]>`;
  const opf = EPUB_3["book.opf"].replace("<title>Wald", "<title>&b;");
  expect(parseFile("x.epub", epub({ ...EPUB_3, "book.opf": bomb + opf })).title).toBe("&b;");
});

test("an archive that would fill the memory is not unpacked", () => {
  const bytes = epub({ ...EPUB_2, filler: "" });
  const view = new DataView(bytes.buffer, bytes.byteOffset);
  // The last match is the name in the zip's central directory, where 46 bytes of fixed fields
  // precede it. The method is at 10 and the unpacked size at 24.
  const directoryEntry = Buffer.from(bytes).lastIndexOf("filler") - 46;
  // An entry that isn't packed and claims 2 GB.
  view.setUint16(directoryEntry + 10, 0, true);
  // 2 ** 31 is eight times the limit of 256 MB, and it is only claimed: the entry is really empty,
  // so the refusal must come from the declared size.
  view.setUint32(directoryEntry + 24, 2 ** 31, true);
  expect(() => parseFile("x.epub", bytes)).toThrow(UnpackedTooLargeError);
});

// The rows fail one stage after another: format, archive, container, package, text. A name without
// a dot leaves the format in the message empty.
test.each([
  ["no.docx", "text", "Unsupported file format: .docx"],
  ["README", "text", "Unsupported file format: "],
  ["text.epub", FILLER, "invalid zip data"],
  ["empty.epub", "", "invalid zip data"],
  ["other.epub", epub({ "word/document.xml": "<a/>" }), "epub: missing zip entry META-INF/container.xml"],
  ["a.epub", epub({ "META-INF/container.xml": "<container/>" }), "epub: container.xml missing rootfile"],
  ["b.epub", epub({ "META-INF/container.xml": container("b.opf") }), "epub: missing zip entry b.opf"],
  ["scan.epub", epub({ ...EPUB_3, "1.xhtml": chapter("Kurz") }), "EPUB has no extractable text"],
  ["archive.txt", epub(EPUB_2), "no known encoding"],
])("%s is refused", (name, content, message) => {
  expect(() => parseFile(name, typeof content === "string" ? strToU8(content) : content)).toThrow(message);
});

test("HTML gives its text, title and author, in the encoding that it declares", () => {
  // Each character becomes one byte below, so \xb1 and \xea arrive raw. Only the declared encoding
  // makes them ą and ę; Latin-1 would give ± and ê.
  const markup = `<HTML><head><meta charset="iso-8859-2"><title lang=pl>\n B &amp; C </title>
    <META NAME="author" content="O'Neil"></head><body><p>\xb1\xea</p></body></html>`;
  const book = parseFile(
    "A.HTM",
    Uint8Array.from(markup, (character) => character.charCodeAt(0)),
  );
  expect(book).toEqual({ text: "ąę", title: "B & C", author: "O'Neil" });
});

// Blocks become paragraphs and a br becomes a line break. Entities stay as they are at this stage,
// a quote that never closes must not swallow the text, and Japanese lines join without a space and
// lose their ruby readings.
test.each([
  ["<p>One</p><p>Two</p>", "One\n\nTwo"],
  ["<h1>CHAPTER I</h1>It was", "CHAPTER I\n\nIt was"],
  ["<div>Intro<ul><li>a</li><li>b</li></ul></div>end", "Intro\n\na\n\nb\n\nend"],
  ["<p>a\n   <b>bold</b>\tword<br/>\n next</p>", "a bold word\nnext"],
  ["<p>wo<i>rd</i></p>\n\n\n<p> </p><p>x</p>", "word\n\nx"],
  ["<header>Kept</header><script>if (a < b) x()</script><style>p{}</style>!", "Kept\n\n!"],
  ["<script src='a.js'/><p>Kept</p><script>gone</script>", "Kept"],
  ["a <!-- <p>no</p> > --> b <img alt='x > y'> c", "a b c"],
  ['1 < 2 > 0 &amp; <p title="open>3</p>', "1 < 2 > 0 &amp;\n\n3"],
  ["<pre>one\n  two</pre>", "one\ntwo"],
  ["<p>彼は\n  走る</p><p><ruby>漢字<rp>(</rp><rt>かんじ</rt><rp>)</rp></ruby>を</p>", "彼は走る\n\n漢字を"],
])("%s", (markup, text) => {
  expect(htmlToText(markup)).toBe(text);
});
