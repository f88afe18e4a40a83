import { strToU8 } from "fflate";
import { expect, test } from "vitest";
import { coverExtOfMediaType, coverMimeOf } from "./coverTypes.ts";
import { htmlToText } from "./htmlToText.ts";
import { LockedFileError, UnpackedTooLargeError } from "./importErrors.ts";
import { parseFile } from "./parseFile.ts";
import {
  chapter,
  container,
  EPUB_2,
  EPUB_3,
  epub,
  FILLER,
  PNG,
  withSizesBehind,
  withWideSizes,
} from "./testing/bookFiles.ts";

const textAt = ({ text, toc }: ReturnType<typeof parseFile>) =>
  toc?.map(({ title, level, charOffset }) => [title, level, text.slice(charOffset).split("\n")[0]]);

test.each([
  ["", epub(EPUB_2)],
  [" with its sizes in 64 bits", withWideSizes(epub(EPUB_2))],
  [" that isn't compressed", epub(EPUB_2, 0)],
])("an EPUB 2%s gives its text, details, cover and chapters", (_name, bytes) => {
  const book = parseFile("x.epub", bytes);
  expect(book).toMatchObject({
    text: `Eins\n\n${FILLER}\n\nZwei\n\n${FILLER}\n\nDrei\n\nEnde.`,
    title: "Wald & Wiese",
    author: "Anna Fuchs",
    isbn: "978-3",
    declaredLanguage: "de-DE",
    cover: { data: PNG, ext: "png" },
  });
  expect(textAt(book)).toEqual([
    ["Eins", 1, "Eins"],
    ["Zwei", 1, "Zwei"],
    ["Drei", 2, "Drei"],
  ]);
});

test("an EPUB 3 is understood by the properties in its manifest", () => {
  const book = parseFile("x.epub", epub(EPUB_3));
  expect(book).toMatchObject({ title: "Wald", isbn: "978-4", cover: { data: PNG, ext: "webp" } });
  expect(textAt(book)).toEqual([["1. Der Wald", 2, "1. Der Wald"]]);
  const byRole = EPUB_3["contents.xhtml"].replace('epub:type="toc"', 'role="doc-toc"');
  expect(textAt(parseFile("x.epub", epub({ ...EPUB_3, "contents.xhtml": byRole })))).toEqual(textAt(book));

  const { "contents.xhtml": contents, ...rest } = EPUB_3;
  const opf = EPUB_3["book.opf"]
    .replace('href="contents.xhtml" properties="scripted nav"', 'href="nav.xhtml"')
    .replace("urn:isbn:", "ISBN: ");
  const older = parseFile("x.epub", epub({ ...rest, "book.opf": opf, "nav.xhtml": contents }));
  expect([older.isbn, textAt(older)]).toEqual(["978-4", textAt(book)]);
});

test("a chapter whose file is named with a sign that XML writes otherwise is found", () => {
  const { "1.xhtml": chapterFile, "book.opf": opf, ...rest } = EPUB_3;
  const files = { ...rest, "R&D.xhtml": chapterFile, "book.opf": opf.replaceAll("1.xhtml", "R&amp;D.xhtml") };
  expect(parseFile("x.epub", epub(files)).text).toBe(parseFile("x.epub", epub(EPUB_3)).text);
});

test("a link that leaves out a folder leads to the only file that it can mean, or nowhere", () => {
  const item = (id: string, href: string, type = "application/xhtml+xml") =>
    `<item id="${id}" href="${href}" media-type="${type}"/>`;
  const manifest = ["a", "b"].map((id) => item(id, `text/${id}/1.xhtml`)).join("");
  const ncx = item("ncx", "toc.ncx", "application/x-dtbncx+xml");
  const spine = '<spine toc="ncx"><itemref idref="a"/><itemref idref="b"/></spine>';
  const point = (title: string, src: string) =>
    `<navPoint><navLabel><text>${title}</text></navLabel><content src="${src}"/></navPoint>`;
  const files = {
    "META-INF/container.xml": container("x.opf"),
    "x.opf": `<package><metadata/><manifest>${manifest}${ncx}</manifest>${spine}</package>`,
    "toc.ncx": `<ncx><navMap>${point("Eins <i>und</i> mehr", "a/1.xhtml")}${point("Zwei", "1.xhtml")}</navMap></ncx>`,
    "text/a/1.xhtml": chapter(`<p>${FILLER}</p>`),
    "text/b/1.xhtml": chapter(`<p>${FILLER}</p>`),
  };
  const titlesOf = (book: Record<string, string>) => parseFile("x.epub", epub(book)).toc?.map(({ title }) => title);
  expect(titlesOf(files)).toEqual(["Eins und mehr"]);
  // Beside one of the two, the contents mean that one.
  const { "toc.ncx": contents, ...rest } = files;
  const moved = { "x.opf": files["x.opf"].replace("toc.ncx", "text/b/toc.ncx"), "text/b/toc.ncx": contents };
  expect(titlesOf({ ...rest, ...moved })).toEqual(["Eins und mehr", "Zwei"]);
});

const PARTS: readonly [title: string, chapters: readonly string[]][] = [
  ["Anna", ["Wald", "Wiese"]],
  ["Otto", ["Fluss"]],
  ["Ende", []],
];

test.each<[string, string, (title: string, src: string, below: string) => string]>([
  [
    "for older readers, in two languages",
    "toc.ncx",
    (title, src, below) =>
      `<navPoint><navLabel><text>${title}</text></navLabel><navLabel><text>${title} (en)</text></navLabel>
         <content src="${src}"/>${below}</navPoint>`,
  ],
  [
    "of an EPUB 3",
    "nav.xhtml",
    (title, src, below) => `<li><a href="${src}">${title}</a>${below && `<ol>${below}</ol>`}</li>`,
  ],
])("contents %s set chapters below their parts, and go back to these", (_kind, path, entry) => {
  const titles = PARTS.flatMap(([part, chapters]) => [part, ...chapters]);
  const point = (title: string, below = "") => entry(title, `1.xhtml#${title}`, below);
  const points = PARTS.map(([part, chapters]) => point(part, chapters.map((title) => point(title)).join(""))).join("");
  const files = {
    "META-INF/container.xml": container("x.opf"),
    "x.opf": `<package><metadata/><manifest><item id="a" href="1.xhtml" media-type="application/xhtml+xml"/>
      <item id="ncx" href="toc.ncx" media-type="application/x-dtbncx+xml"/>
      <item id="nav" href="nav.xhtml" media-type="application/xhtml+xml" properties="nav"/></manifest>
      <spine toc="ncx"><itemref idref="a"/></spine></package>`,
    "1.xhtml": chapter(titles.map((title) => `<h2 id="${title}">${title}</h2><p>${FILLER}</p>`).join("")),
    [path]:
      path === "toc.ncx"
        ? `<ncx><navMap>${points}</navMap></ncx>`
        : `<nav epub:type="frontmatter toc"><ol>${points}</ol></nav>`,
  };
  expect(textAt(parseFile("x.epub", epub(files)))).toEqual(
    PARTS.flatMap(([part, chapters]) => [[part, 1, part], ...chapters.map((title) => [title, 2, title])]),
  );
});

test("of several pictures, the one that is called so is the cover", () => {
  const { "OEBPS/my book.opf": opf } = EPUB_2;
  const others =
    '<item id="map" href="map.png" media-type="image/png"/><item id="x" href="Cover.gif" media-type="image/gif"/>';
  const files = {
    ...EPUB_2,
    "OEBPS/my book.opf": opf.replace('content="pic"', 'content="gone"').replace("</manifest>", `${others}$&`),
    "OEBPS/map.png": PNG,
    "OEBPS/Cover.gif": PNG,
  };
  expect(parseFile("x.epub", epub(files)).cover).toEqual({ data: PNG, ext: "gif" });
  const unnamed = files["OEBPS/my book.opf"].replace("Cover.gif", "map.png");
  expect(parseFile("x.epub", epub({ ...files, "OEBPS/my book.opf": unnamed })).cover).toBeUndefined();
});

test.each([
  ["image/png", "png"],
  ["image/gif", "gif"],
  ["image/webp", "webp"],
  ["image/jpeg", "jpg"],
])("a cover of the type %s is kept as one", (mediaType, ext) => {
  expect([coverExtOfMediaType(mediaType), coverMimeOf(ext), coverMimeOf(ext.toUpperCase())]).toEqual([
    ext,
    mediaType,
    mediaType,
  ]);
});

test("a title in the contents that was set in two lines keeps its words apart", () => {
  const contents = EPUB_3["contents.xhtml"].replace("Der <i>Wald</i>", "Der<br/>Wald");
  const { toc } = parseFile("x.epub", epub({ ...EPUB_3, "contents.xhtml": contents }));
  expect(toc?.map(({ title }) => title)).toEqual(["1. Der Wald"]);
});

test("the chapters of an EPUB without contents are its headings, each with the number above it", () => {
  const chapters = ["Der Wald", "Die Wiese", "Der Fluss"];
  const long = `<p>${FILLER}</p>`.repeat(6);
  const body = chapters.map((title, at) => `<h2>${at + 1}</h2><h3 id="c${at}">${title}</h3>${long}`).join("");
  const { "contents.xhtml": _, ...rest } = EPUB_3;
  const links = chapters.map((title, at) => `<ol><li><a href="1.xhtml#c${at}">${title}</a></li></ol>`).join("");
  const toc = `<nav epub:type="toc">${links}</nav>`;
  const files = { ...rest, "1.xhtml": chapter(`<h1>Buch</h1>${body}`) };
  const lines = (book: ReturnType<typeof parseFile>) => textAt(book)?.map(([, , line]) => line);
  const book = parseFile("x.epub", epub(files));
  expect(book.toc?.map(({ title }) => title)).toEqual(["1 Der Wald", "2 Die Wiese", "3 Der Fluss"]);
  expect(lines(book)).toEqual(["1", "2", "3"]);
  for (const number of ["h2", "p"]) {
    const page = files["1.xhtml"].replaceAll("h2>", `${number}>`);
    const listed = epub({ ...files, "1.xhtml": page, "contents.xhtml": toc });
    expect(lines(parseFile("x.epub", listed))).toEqual(["1", "2", "3"]);
  }
});

test("contents that lead to the title page alone give way to the headings", () => {
  const body = ["Der Wald", "Die Wiese", "Der Fluss"].map((title) => `<h2>${title}</h2><p>${FILLER.repeat(30)}</p>`);
  const files = { ...EPUB_3, "1.xhtml": chapter(`<h1 id="k">Der Wald</h1>${body.join("")}`) };
  const titlesOf = (book: typeof files) => parseFile("x.epub", epub(book)).toc?.map(({ title }) => title);
  expect(titlesOf(files)).toEqual(["Der Wald", "Die Wiese", "Der Fluss"]);

  // Those that lead on from there are the book's own, whatever its headings say.
  const end = '<p id="end">Ende.</p></body>';
  const contents = EPUB_3["contents.xhtml"].replace("</ol></li>", '<li><a href="1.xhtml#end">Schluss</a></li>$&');
  const led = { "contents.xhtml": contents, "1.xhtml": files["1.xhtml"].replace("</body>", end) };
  expect(titlesOf({ ...files, ...led })).toEqual(["1. Der Wald", "Schluss"]);
});

test.each([
  ["with words of their own", "h2", "Anna", `<p>${FILLER}</p>`],
  ["whose chapters begin at once", "h2", "Anna", ""],
  ["set like chapters", "h3", "Part One", ""],
])("a book in long parts %s has their chapters, too", (_which, heading, first, words) => {
  const chapters = ["Der Wald", "Die Wiese"].map((title) => `<h3>${title}</h3><p>${FILLER.repeat(100)}</p>`).join("");
  const parts = [first, "Otto", "Emma"].map((name) => `<${heading}>${name}</${heading}>${words}${chapters}`).join("");
  const { toc } = parseFile("x.html", strToU8(`<h1>Buch</h1><${heading}>von Max Fuchs</${heading}>${parts}`));
  const below = heading === "h2" ? 2 : 1;
  expect(toc?.map(({ title, level }) => [title, level]).slice(0, 4)).toEqual([
    [first, 1],
    ["Der Wald", below],
    ["Die Wiese", below],
    ["Otto", 1],
  ]);
});

test("the numbered sections of a manual are listed below its chapters, other headings aren't", () => {
  const chapter = (number: number) =>
    `<h2>${number}. Setup</h2><p>${FILLER.repeat(40)}</p><h3>${number}.1 Disks</h3><p>${FILLER}</p><h4>Note</h4><p>${FILLER}</p>`;
  const { toc } = parseFile("x.html", strToU8([1, 2, 3].map(chapter).join("")));
  expect(toc?.map(({ title, level }) => [title, level]).slice(0, 3)).toEqual([
    ["1. Setup", 1],
    ["1.1 Disks", 2],
    ["2. Setup", 1],
  ]);
});

test("an EPUB whose spine repeats a file or names none, and whose contents leave out a folder", () => {
  const { "OEBPS/my book.opf": opf, "OEBPS/toc.ncx": ncx, "images/1.png": _, ...rest } = EPUB_2;
  const book = parseFile(
    "x.epub",
    epub({
      ...rest,
      "OEBPS/my book.opf": opf
        .replace("<manifest>", '$&<item id="c3" href="TEXT/Kapitel eins.xhtml"/><item id="c4"/>')
        .replace('href="text/two', 'href="/OEBPS/./text//two')
        .replace(/(<itemref idref="c1"\/>)/, '$1$1<itemref idref="c3"/><itemref idref="c4"/>'),
      "OEBPS/toc.ncx": ncx.replaceAll("text/", ""),
      "images/1.png": PNG.subarray(1),
    }),
  );
  expect(book.text.split("Eins")).toHaveLength(2);
  expect(textAt(book)?.map(([, , line]) => line)).toEqual(["Eins", "Zwei", "Drei"]);
  expect([book.cover, book.isDamaged]).toEqual([undefined, undefined]);
});

test("a number that ends a chapter isn't that of the next one", () => {
  const numbered = chapter(`<h1>Eins</h1><p>${FILLER}</p><p>12</p>`);
  const book = parseFile("x.epub", epub({ ...EPUB_2, "OEBPS/text/kapitel eins.xhtml": numbered }));
  expect(textAt(book)?.map(([, , line]) => line)).toEqual(["Eins", "Zwei", "Drei"]);
});

test("a page that is named as the cover isn't its picture", () => {
  const opf = EPUB_2["OEBPS/my book.opf"].replace('content="pic"', 'content="c1"');
  const page = chapter(`<h1>Eins</h1><p>${FILLER.repeat(4)}</p>`);
  const files = { ...EPUB_2, "OEBPS/my book.opf": opf, "OEBPS/text/kapitel eins.xhtml": page };
  expect(parseFile("x.epub", epub(files)).cover).toEqual({ data: PNG, ext: "png" });
});

test.each<[string, (file: Buffer, afterName: number, directoryEntry: number) => void]>([
  ["is damaged", (file, afterName) => file.fill(0xff, afterName, afterName + 40)],
  ["is longer than the archive says", (file, _, directoryEntry) => file.writeUInt32LE(100, directoryEntry + 24)],
])("a chapter that %s is left out, the others stay, and the book tells", (_name, damage) => {
  const bytes = epub(EPUB_2);
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  const path = "OEBPS/text/kapitel eins.xhtml";
  expect(parseFile("x.epub", bytes).isDamaged).toBeUndefined();
  damage(file, file.indexOf(path) + path.length, file.lastIndexOf(path) - 46);
  const book = parseFile("x.epub", bytes);
  expect(textAt(book)).toEqual([
    ["Zwei", 1, "Zwei"],
    ["Drei", 2, "Drei"],
  ]);
  expect(book.isDamaged).toBe(true);
});

test("a picture that is a page of its own is no damage", () => {
  const opf = EPUB_2["OEBPS/my book.opf"].replace(/<itemref idref="c1"\/>/, '$&<itemref idref="pic"/>');
  const [plain, illustrated] = [EPUB_2, { ...EPUB_2, "OEBPS/my book.opf": opf }].map((files) =>
    parseFile("x.epub", epub(files)),
  );
  expect(illustrated).toEqual(plain);
});

test("a book tells of a chapter that may hold other letters than were packed", () => {
  const file = Buffer.from(epub(EPUB_2));
  file.writeUInt32LE(0, file.lastIndexOf("OEBPS/text/kapitel eins.xhtml") - 46 + 16);
  const book = parseFile("x.epub", new Uint8Array(file));
  expect(book).toMatchObject({ text: expect.stringContaining(FILLER), isDamaged: true });
});

test.each<[string, (file: Buffer) => Uint8Array]>([
  ["without its directory", (file) => file.subarray(0, file.lastIndexOf("META-INF/container.xml") - 46)],
  ["with its sizes behind each file, and without its directory", withSizesBehind],
  ["cut off within its last picture", (file) => file.subarray(0, file.indexOf("images/1.png") + 15)],
  [
    "cut off within its last picture, with its sizes behind each file",
    (file) => {
      const changed = Buffer.from(withSizesBehind(file));
      return changed.subarray(0, changed.indexOf("images/1.png") + 16);
    },
  ],
  [
    "packed again with the folder around it",
    () =>
      epub({
        "__MACOSX/My Book/META-INF/._container.xml": "",
        ...Object.fromEntries(Object.entries(EPUB_2).map(([path, content]) => [`My Book/${path}`, content])),
      }),
  ],
  ["after the header of an answer", (file) => Buffer.concat([Buffer.from("HTTP/1.1 200 OK\r\n\r\n"), file])],
  [
    "whose paths are written in other ways",
    (file) => Buffer.from(file.toString("latin1").replaceAll("OEBPS/text/two", "OEBPS\\Text\\TWO"), "latin1"),
  ],
])("an EPUB %s is read all the same", (_name, change) => {
  const file = Buffer.from(epub(EPUB_2));
  const book = parseFile("x.epub", new Uint8Array(change(file)));
  expect([textAt(book), book.isDamaged]).toEqual([textAt(parseFile("x.epub", file)), undefined]);
});

test("an EPUB with encrypted chapters is locked, one with encrypted fonts isn't", () => {
  const encrypted = (path: string) => ({
    ...EPUB_2,
    "META-INF/encryption.xml": `<encryption><e:EncryptedData><e:CipherData>
      <e:CipherReference URI="${path}"/></e:CipherData></e:EncryptedData></encryption>`,
  });
  expect(() => parseFile("x.epub", epub(encrypted("OEBPS/text/two.xhtml")))).toThrow(LockedFileError);
  expect(parseFile("x.epub", epub(encrypted("OEBPS/font.otf"))).title).toBe("Wald & Wiese");
});

test("entities that a document defines itself are not expanded", () => {
  const bomb = `<!DOCTYPE x [<!ENTITY a "aaaaaaaaaa"><!ENTITY b "&a;&a;&a;">]>`;
  const opf = EPUB_3["book.opf"].replace("<title>Wald", "<title>&b;");
  expect(parseFile("x.epub", epub({ ...EPUB_3, "book.opf": bomb + opf })).title).toBe("&b;");
});

test("the contents of a web page are its chapters, not what its title page and printed contents have as headings", () => {
  const titlePage =
    "<h1>Marianela</h1><h2>por</h2><h1>Benito</h1><h2>Madrid</h2><p>Imprenta de La Guirnalda</p><h2>Contents</h2><p>-I-, -II-, -III-</p>" +
    `<p>${"-IV-, -V-, ".repeat(20)}</p><h2>Marianela</h2>`;
  const chapters = ["Perdido", "Guiado", "Adiós"].map(
    (title, at) => `<h2>-${"I".repeat(at + 1)}-</h2><h3>${title}</h3><p>${FILLER.repeat(6)}</p>`,
  );
  const titlesOf = (body: string) => parseFile("x.html", strToU8(body)).toc?.map(({ title }) => title);
  expect(titlesOf(titlePage + chapters.join(""))).toEqual(["-I- Perdido", "-II- Guiado", "-III- Adiós"]);
  const named = chapters.map((chapter, at) => chapter.replace(/-I+-/, `Capítulo ${at + 1}`)).join("");
  const author = `<h1>Marianela</h1><h2>Por Benito</h2><p>${FILLER}</p>`;
  expect(titlesOf(author + named)).toEqual(["Capítulo 1 Perdido", "Capítulo 2 Guiado", "Capítulo 3 Adiós"]);
  const index = `<h2>Índice</h2><p>${"-I-, -II-, ".repeat(20)}</p>`;
  expect(titlesOf(chapters.join("") + index)).toEqual(["-I- Perdido", "-II- Guiado", "-III- Adiós"]);
  const licence = `<h2>Licence</h2><p>${FILLER}</p><p>*** START OF THE PROJECT GUTENBERG EBOOK MARIANELA ***</p>`;
  expect(titlesOf(licence + chapters.join(""))).toEqual(["-I- Perdido", "-II- Guiado", "-III- Adiós"]);
  expect(titlesOf(`${titlePage}<p>${FILLER.repeat(40)}</p>`)).toBeUndefined();
});

test("an archive that would fill the memory is not unpacked", () => {
  const bytes = epub({ ...EPUB_2, filler: "" });
  const view = new DataView(bytes.buffer, bytes.byteOffset);
  const directoryEntry = Buffer.from(bytes).lastIndexOf("filler") - 46;
  // An entry that isn't packed and claims 2 GB.
  view.setUint16(directoryEntry + 10, 0, true);
  view.setUint32(directoryEntry + 24, 2 ** 31, true);
  expect(() => parseFile("x.epub", bytes)).toThrow(UnpackedTooLargeError);
});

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

test("lines of plain text that hold nothing but blanks are empty", () => {
  expect(parseFile("a.text", strToU8("a\n \n  b\n\u00a0\n\u3000\n"))).toEqual({ text: "a\n\n  b\n\n\n" });
});

test("of a million blank lines some thousand are kept", () => {
  const { text } = parseFile("a.txt", strToU8(`a${"\n".repeat(1_000_000)}b`));
  expect(text).toMatch(/^a\n{2,3000}b$/);
});

test.each([
  ["each line", "Es regnete, und niemand\n\nging hinaus, bis\n\nendlich Anna\n\nkam.\n\n\n\n„Na endlich!“", true],
  ["each paragraph", "Es regnete.\n\nNiemand ging hinaus.\n\n\n\nBis Anna kam:\n\n„Na endlich!“", false],
  ["some wrapped paragraphs", "Es regnete, und\nniemand ging\nhinaus,\n\nbis Anna kam.", false],
])("a text with a blank line below %s", (_which, text, isDoubleSpaced) => {
  expect(parseFile("a.txt", strToU8(text)).text).toBe(isDoubleSpaced ? text.replaceAll("\n\n", "\n") : text);
});

test("a heading of HTML goes on behind blank lines, and ends with its element", () => {
  const paragraph = `<p>${"The rain had not stopped for days. ".repeat(60)}</p>`;
  const chapter = (number: string) => `<h2>${number}<br/><br/>The<br/>Road</h2>${paragraph}</h2>${paragraph}<h2> </h2>`;
  const { toc } = parseFile("a.html", new TextEncoder().encode(["I", "II", "III"].map(chapter).join("")));
  expect(toc?.map(({ title }) => title)).toEqual(["I The Road", "II The Road", "III The Road"]);
});

test("the title of a chapter may stand below its heading, set like one", () => {
  const paragraph = `<p>${"The rain had not stopped for days. ".repeat(60)}</p>`;
  const chapter = (number: string) => `<h2>CHAPTER ${number}</h2><p class="c"><i>The Road</i></p>${paragraph}`;
  const { toc } = parseFile(
    "a.html",
    new TextEncoder().encode(
      `${["I", "II", "III"].map(chapter).join("")}<h2>CHAPTER IV</h2><p class="c">* * *</p>${paragraph}
       <h2>NOTE</h2><p class="c">For Anna</p>${paragraph}`,
    ),
  );
  expect(toc?.map(({ title }) => title)).toEqual([
    "CHAPTER I The Road",
    "CHAPTER II The Road",
    "CHAPTER III The Road",
    "CHAPTER IV",
    "NOTE",
  ]);
});

test.each([
  ["a number alone is one as well", ["I", "II", "Das Ende"], 30, ["I", "II", "Das Ende"]],
  ["none in an article, whose sections are short", ["Wald", "Wiese", "Fluss"], 1, undefined],
  ["in a long manual these are listed", Array(15).fill("Wald"), 3, Array(15).fill("Wald")],
])("the chapters of a web page: %s", (_which, headings, length, chapters) => {
  const markup = headings.map((title) => `<h2>${title}</h2><p>${FILLER.repeat(length)}</p>`).join("");
  expect(parseFile("a.html", strToU8(markup)).toc?.map(({ title }) => title)).toEqual(chapters);
});

test("HTML without headings tells which lines are set like them", () => {
  const { text, setApart } = parseFile(
    "a.html",
    new TextEncoder().encode(
      "</b><b>One</b><p>A <b>dark</b> night.<p align=center><i>Two</i></p><p>It <center>Three</center><div class='chapter-title'>Four</div>" +
        `<p style='text-align: center'>Five</p><p>It rained.</p><b>${FILLER}</b>`,
    ),
  );
  expect(setApart?.map((offset) => text.slice(offset).split("\n")[0])).toEqual(["One", "Two", "Three", "Four", "Five"]);
});

test("HTML gives its text, title and author, in the encoding that it declares", () => {
  const doctype =
    '<!DOCTYPE html PUBLIC "-//W3C//DTD XHTML 1.0 Strict//EN" "http://www.w3.org/TR/xhtml1/DTD/xhtml1-strict.dtd">';
  const markup = `${doctype}\n<HTML class=x lang="pl"><head><meta charset="windows-1257"><title lang=pl>\n B &amp; C </title>
    <META NAME="author" content="O'Neil"></head><body><p>\xe0\xe6</p></body></html>`;
  const book = parseFile(
    "A.HTM",
    Uint8Array.from(markup, (character) => character.charCodeAt(0)),
  );
  expect(book).toEqual({ text: "ąę", title: "B & C", author: "O'Neil", declaredLanguage: "pl", setApart: [] });
  const xml = Buffer.from(
    `<?xml version="1.0" encoding="koi8-u"?><meta name=author content='Ann "A" Fox'>\xa7`,
    "latin1",
  );
  expect(parseFile("a.html", xml)).toMatchObject({ text: "ї", author: 'Ann "A" Fox' });
});

test.each([
  ["<p>One</p><p>Two</p>", "One\n\nTwo"],
  ["<html:p>One</html:p><html:p>Two</html:p>", "One\n\nTwo"],
  ["<H1>One</H1><P>Two<BR>Three", "One\n\nTwo\nThree"],
  ["<p>10<i>&nbsp;</i>km</p>", "10&nbsp;km"],
  ["<h1>CHAPTER I</h1>It was", "CHAPTER I\n\nIt was"],
  ["<div>Intro<ul><li>a</li><li>b</li></ul></div>end", "Intro\n\na\n\nb\n\nend"],
  ["<p>a\n   <b>bold</b>\tword<br/>\n next</p>", "a bold word\nnext"],
  ["<p>wo<i>rd</i></p>\n\n\n<p> </p><p>x</p>", "word\n\nx"],
  ["<header>Kept</header><script>if (a < b) x()</script><style>p{}</style>!", "Kept\n\n!"],
  ["<script src='a.js'/><p>Kept</p><script>gone</script>", "Kept"],
  ["<style>p{}</style><p>Kept</p><style>i{}</style>!", "Kept\n\n!"],
  ["a <!-- <p>no</p> > --> b <img alt='x > y'> c", "a b c"],
  ['1 < 2 > 0 &amp; <p title="open>3</p>', "1 < 2 > 0 &amp;\n\n3"],
  ['<p>a</p><img data-text="A <b>cat</b>" src="x"><i data-more=\'{"b":"<p>x</p>"}\'>c</i>', "a\n\nc"],
  ['<p title="open>1</p><p class="x">2</p>', "1\n\n2"],
  ["a <![CDATA[b < c]]> d", "a b < c d"],
  ["<p>a</p><noscript><p>b</p>", "a\n\nb"],
  ["<pre>one\n  <b>two</b> three</pre>", "one\n\u00a0\u00a0two three"],
  ["<pre>one\n  \n two</pre>", "one\n\n\u00a0two"],
  ["<pre>one\n\ttwo</pre>", "one\n\u00a0\u00a0\u00a0\u00a0two"],
  ["<svg:title>Map</svg:title><p>a</p>", "a"],
  ["<table><tr><th>a</th><th>b</th></tr><tr><td>c</td><td>d</td></tr></table>", "a b\n\nc d"],
  ["<p>a</p><p>&nbsp;</p><p>\u00a0 &#160;</p><p>&nbsp;b</p>", "a\n\n&nbsp;b"],
  ["<nav hidden=''><nav>x</nav>y</nav><p class='not hidden'>a</p><img hidden>b", "a\n\nb"],
  ["<nav><ul><li>Home</li></ul></nav><p>a</p><div role='navigation'>Next</div><nav role='doc-toc'>b</nav>", "a\n\nb"],
  ["<nav epub:type='toc'>a</nav><nav epub:type='page-list'>7</nav>", "a"],
  ["<a class='skip-to-content'>Skip to content</a><p class='skip'>a</p>", "a"],
  ["<p>a</p><div hidden>b", "a\n\nb"],
  ["<p>a</p><div hidden><img alt='S'/><span class='pagenum'>7</span>x</div><p>b</p>", "a\n\nb"],
  ["<p>The <span class='pagenum' id='p7'/>old <span class='pagenum'>8</span>sea</p>", "The old sea"],
  ["<p>a</p><div hidden>x<div/>y</div><p>b</p>", "a\n\nb"],
  ["<figure>a<figcaption>b</figcaption></figure><dl><dt>c</dt><dd>d</dd><dd>e</dd></dl>", "a\n\nb\n\nc\n\nd\n\ne"],
  ["<p style='color: red; display:none'>x</p><p class='pages'>a</p>", "a"],
  ["<body style='display: none'>a</body>", "a"],
  ["<h1>III</h1><h2>War</h2><h1>Civil War</h1><h2>1871</h2>", "III\nWar\n\nCivil War\n\n1871"],
  ["<h1>1912</h1><h2>War</h2>", "1912\n\nWar"],
  ["<h1>Chapter <i>II</i></h1><h2>War</h2><p>12</p><h2>Peace</h2>", "Chapter II\nWar\n\n12\n\nPeace"],
  [
    "<h1>3. Kapitel</h1><h2>Das Haus</h2><h1>10. Files</h1><h2>10.1. Binaries</h2>",
    "3. Kapitel\nDas Haus\n\n10. Files\n\n10.1. Binaries",
  ],
  ["<div class='page-numbered'>a</div>", "a"],
  [
    "<p>The <span class='pagenum'>[7]</span>se<span epub:type='pagebreak'>8</span>a<i role='doc-pagebreak'>9</i><i class='note page-number'>10</i></p>",
    "The sea",
  ],
  ["<img alt='“S'/>o it <img alt='A map'/>was.<svg><title>Map</title></svg><noscript>x</noscript>", "“So it was."],
  ['<?xml version="1.0"?><!DOCTYPE html [ <!ENTITY a "b"> ]><p>a</p>', "a"],
  [
    '<!DOCTYPE html [ <!ENTITY C "&#8212;"><!ENTITY b "&C;&C;"> ]><p>late!&C; (when &b;&lt;</p>',
    "late!&#8212; (when &b;&lt;",
  ],
  ["<p>彼は\n  走る</p><p><ruby>漢字<rp>(</rp><rt>かんじ</rt><rp>)</rp></ruby>を</p>", "彼は走る\n\n漢字を"],
  ["<p><ruby>漢<rt>かん<rb>字<rt>じ</ruby>を<ruby>読<rt>よ</p><p>む</p>", "漢字を読\n\nむ"],
])("%s", (markup, text) => {
  expect(htmlToText(markup).text).toBe(text);
});

test("a mark within a paragraph stands for its beginning, also one of the older kind", () => {
  const { anchors } = htmlToText("<div id='x'><p id='a'>One</p><p>Two <a name='b'>words</a> <i id='c'>more</i></p>");
  expect(Object.fromEntries(anchors)).toEqual({ x: 0, a: 0, b: 5, c: 5 });
});

test("markup that never ends is read in no time", () => {
  const letters = "a".repeat(60_000);
  const authors = "name=author ".repeat(20_000);
  const before = process.cpuUsage();
  const pattern = `<(a+)+b:script></${letters}`;
  for (const markup of [
    `<${letters}`,
    `<meta ${authors}`,
    "<!DOCTYPE a[".repeat(20_000),
    "<iframe>".repeat(20_000),
    pattern,
    `<p class="${"title".repeat(20_000)}!">`,
    `<meta property="og:type" content="article"><p class="${"related_".repeat(20_000)}!">`,
    `<img src=${"a".repeat(10_000_000)}>`,
  ]) {
    parseFile("a.html", strToU8(markup));
  }
  // What others do on this computer doesn't count.
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(1000);
});
