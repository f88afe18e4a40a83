/** Book files of all kinds, for tests. */

import { strToU8, type Zippable, zipSync } from "fflate";

/** The platform only writes UTF-8: turns the decoder round, character by character. */
export function encode(text: string, encoding: string): Uint8Array {
  const decoder = new TextDecoder(encoding);
  const bytesOf = new Map<string, number[]>();
  const wanted = new Set(text);
  const learn = (...bytes: number[]) => {
    const character = decoder.decode(Uint8Array.from(bytes));
    if (wanted.has(character) && !bytesOf.has(character)) bytesOf.set(character, bytes);
  };
  for (let first = 0; first < 256; first += 1) learn(first);
  for (let first = 0x81; first < 255; first += 1) {
    for (let second = 0x40; second < 255; second += 1) learn(first, second);
  }
  return Uint8Array.from([...text].flatMap((character) => bytesOf.get(character) ?? [0x3f]));
}

export const utf16 = (text: string, littleEndian: boolean) => {
  const view = new DataView(new ArrayBuffer(text.length * 2));
  for (let at = 0; at < text.length; at += 1) view.setUint16(at * 2, text.charCodeAt(at), littleEndian);
  return new Uint8Array(view.buffer);
};

export const FILLER = "Der Fuchs lief durch den Wald und suchte den Weg nach Hause. ".repeat(5).trim();
export const PNG = picture("\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\0\x01\0\0\0\x01");

/** What a picture begins with, and room for the rest. */
export function picture(head: string, length = 1024): Uint8Array {
  return Uint8Array.from({ length }, (_, at) => head.charCodeAt(at) || 0);
}

export const container = (opf: string) =>
  `<container><rootfiles><rootfile full-path="${opf}"/></rootfiles></container>`;
export const chapter = (body: string) => `<html><head><title>x</title></head><body>${body}</body></html>`;

export function epub(files: Record<string, string | Uint8Array>, level: 0 | 6 = 6): Uint8Array {
  const entries: Zippable = {};
  for (const [path, content] of Object.entries(files)) {
    entries[path] = typeof content === "string" ? strToU8(content) : content;
  }
  return zipSync(entries, { level, comment: "Packed by hand" });
}

/** The same archive with its numbers in 64 bits, as some writers put them for every file. */
export function withWideSizes(archive: Uint8Array): Uint8Array {
  const file = Buffer.from(archive);
  const end = file.length - 22;
  const directory = file.readUInt32LE(end + 16);
  const parts = [file.subarray(0, directory)];
  for (let at = directory; at < end; ) {
    const comment = at + 46 + file.readUInt16LE(at + 28);
    const next = comment + file.readUInt16LE(at + 32);
    const record = Buffer.from(file.subarray(at, comment));
    // Behind a field with the time.
    const extra = Buffer.from([0x55, 0x54, 5, 0, 1, 1, 1, 1, 1, 1, 0, 16, 0, ...Buffer.alloc(16)]);
    extra.writeBigUInt64LE(BigInt(record.readUInt32LE(24)), 13);
    extra.writeBigUInt64LE(BigInt(record.readUInt32LE(20)), 21);
    record.fill(0xff, 20, 28);
    const header = record.readUInt32LE(42);
    file.fill(0xff, header + 18, header + 26);
    record.writeUInt16LE(extra.length, 30);
    parts.push(record, extra, file.subarray(comment, next));
    at = next;
  }
  const wideEnd = Buffer.alloc(56 + 20);
  wideEnd.writeUInt32LE(0x06064b50);
  wideEnd.writeBigUInt64LE(BigInt(file.readUInt16LE(end + 10)), 32);
  wideEnd.writeBigUInt64LE(BigInt(directory), 48);
  wideEnd.writeUInt32LE(0x07064b50, 56);
  wideEnd.writeBigUInt64LE(BigInt(parts.reduce((sum, { length }) => sum + length, 0)), 56 + 8);
  const endRecord = Buffer.from(file.subarray(end)).fill(0xff, 8, 20);
  return new Uint8Array(Buffer.concat([...parts, wideEnd, endRecord]));
}

/** The same archive as a program writes it that learns the sizes last, cut off where its directory begins. */
export function withSizesBehind(archive: Uint8Array): Uint8Array {
  const file = Buffer.from(archive);
  const parts: Buffer[] = [];
  let at = 0;
  while (file.readUInt32LE(at) === 0x04034b50) {
    const start = at + 30 + file.readUInt16LE(at + 26) + file.readUInt16LE(at + 28);
    const end = start + file.readUInt32LE(at + 18);
    const header = Buffer.from(file.subarray(at, start));
    const sizes = Buffer.alloc(16);
    sizes.writeUInt32LE(0x08074b50);
    header.copy(sizes, 4, 14, 26);
    header.fill(0, 14, 26);
    header.writeUInt16LE(8, 6);
    parts.push(header, file.subarray(start, end), sizes);
    at = end;
  }
  return new Uint8Array(Buffer.concat([...parts, file.subarray(at, at + 46)]));
}

export const EPUB_2 = {
  "META-INF/container.xml": container("OEBPS/my%20book.opf"),
  "OEBPS/my book.opf": `<?xml version="1.0"?>
    <package xmlns:dc="d" xmlns:opf="o">
      <metadata>
        <dc:title>Wald &amp; Wiese</dc:title>
        <dc:creator opf:role="aut">Anna Fuchs</dc:creator><dc:creator>Zweite</dc:creator>
        <dc:language>de-DE</dc:language>
        <dc:identifier>42</dc:identifier><dc:identifier opf:scheme="ISBN">978-3</dc:identifier>
        <meta name="cover" content="pic"/>
      </metadata>
      <manifest>
        <item id="c1" href="text/kapitel%20eins.xhtml" media-type="application/xhtml+xml"/>
        <item id="c2" href="text/two.xhtml" media-type="application/xhtml+xml"/>
        <item id="pic" href="../images/1.png" media-type="image/png"/>
        <item id="ncx" href="toc.ncx" media-type="application/x-dtbncx+xml"/>
      </manifest>
      <spine toc="ncx"><itemref idref="c1"/><itemref idref="gone"/><itemref idref="c2"/></spine>
    </package>`,
  "OEBPS/toc.ncx": `<ncx><navMap>
      <navPoint><navLabel><text>Eins</text></navLabel><content src="text/kapitel%20eins.xhtml"/></navPoint>
      <navPoint><navLabel><text>Zwei</text></navLabel><content src="text/two.xhtml#gone"/>
        <navPoint><navLabel><text>Drei</text></navLabel><content src="text/two.xhtml#tr%C3%A9s"/></navPoint>
      </navPoint>
      <navPoint><navLabel><text>Fort</text></navLabel><content src="nowhere.xhtml"/></navPoint>
      <navPoint><navLabel><text> </text></navLabel><content src="text/two.xhtml"/></navPoint>
    </navMap></ncx>`,
  "OEBPS/text/kapitel eins.xhtml": chapter(`<h1>Eins</h1><p>${FILLER}</p>`),
  "OEBPS/text/two.xhtml": chapter(`<h1>Zwei</h1><p>${FILLER}</p><h2><a id="trés"></a>Drei</h2><p>Ende.</p>`),
  "images/1.png": PNG,
};

export const EPUB_3 = {
  "META-INF/container.xml": container("book.opf"),
  "book.opf": `<opf:package xmlns:opf="o">
      <opf:metadata><title>Wald</title><identifier>urn:isbn:978-4</identifier></opf:metadata>
      <opf:manifest>
        <opf:item id="c1" href="1.xhtml" media-type="application/xhtml+xml"/>
        <opf:item id="t" href="contents.xhtml" properties="scripted nav" media-type="application/xhtml+xml"/>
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

/** Each line has its text and, where it differs, its size and how far it is indented. */
type Line = [text: string, size?: number, indent?: number];

export function pdf(pages: Line[][], outline: [title: string, page: number][] = []): Uint8Array {
  const drawn = pages.map((lines) =>
    lines.map(([text, size = 12, indent = 0], at) => {
      return `/F ${size} Tf 1 0 0 1 ${72 + indent} ${700 - at * 14} Tm (${text}) Tj`;
    }),
  );
  return drawnPdf(drawn, outline);
}

/** Each page with what draws its text. `fonts` are further ones beside F. */
export function drawnPdf(
  pages: string[][],
  outline: [title: string, page: number][] = [],
  fonts: Record<string, string> = {},
): Uint8Array {
  const pageObject = (page: number) => 5 + page * 2;
  const outlineObject = (at: number) => 5 + pages.length * 2 + at;
  const streamOf = (drawn: string[]) => {
    const content = `BT ${drawn.join(" ")} ET`;
    return `<< /Length ${content.length} >> stream\n${content}\nendstream`;
  };
  const all = Object.entries({ F: "/BaseFont /Helvetica", ...fonts });
  const objects = [
    "<< /Type /Catalog /Pages 3 0 R /Outlines 4 0 R >>",
    "<< /Title ( Der Wald ) /Author (Anna Fuchs) >>",
    `<< /Type /Pages /Count ${pages.length} /Kids [${pages.map((_, at) => `${pageObject(at)} 0 R`).join(" ")}]
       /MediaBox [0 0 612 792]
       /Resources << /Font << ${all.map(([name, font]) => `/${name} << /Type /Font /Subtype /Type1 ${font} >>`).join(" ")} >> >> >>`,
    outline.length > 0 ? `<< /First ${outlineObject(0)} 0 R >>` : "<< >>",
    ...pages.flatMap((drawn, at) => [
      `<< /Type /Page /Parent 3 0 R /Contents ${pageObject(at) + 1} 0 R >>`,
      streamOf(drawn),
    ]),
    ...outline.map(([title, page], at) => {
      const next = at + 1 < outline.length ? `/Next ${outlineObject(at + 1)} 0 R` : "";
      return `<< /Title (${title}) /Parent 4 0 R ${next} /Dest [${pageObject(page)} 0 R /Fit] >>`;
    }),
  ];
  return assemblePdf(objects);
}

export interface Picture {
  width: number;
  height: number;
  jpeg: Uint8Array;
  /** How many times larger the page is than the picture. */
  sheet?: number;
}

/** Pages that hold nothing but a picture. */
export function scannedPdf(pictures: readonly Picture[]): Uint8Array {
  const pageObject = (page: number) => 4 + page * 3;
  return assemblePdf([
    "<< /Type /Catalog /Pages 3 0 R >>",
    "<< >>",
    `<< /Type /Pages /Count ${pictures.length} /Kids [${pictures.map((_, at) => `${pageObject(at)} 0 R`).join(" ")}] >>`,
    ...pictures.flatMap(({ width, height, jpeg, sheet = 1 }, at) => {
      const [pageWidth, pageHeight] = [width / 2, height / 2];
      const content = `q ${pageWidth} 0 0 ${pageHeight} 0 0 cm /I Do Q`;
      return [
        `<< /Type /Page /Parent 3 0 R /MediaBox [0 0 ${pageWidth * sheet} ${pageHeight * sheet}] /Contents ${pageObject(at) + 1} 0 R
           /Resources << /XObject << /I ${pageObject(at) + 2} 0 R >> >> >>`,
        `<< /Length ${content.length} >> stream\n${content}\nendstream`,
        [
          `<< /Type /XObject /Subtype /Image /Width ${width} /Height ${height} /ColorSpace /DeviceRGB
             /BitsPerComponent 8 /Filter /DCTDecode /Length ${jpeg.length} >> stream\n`,
          jpeg,
          "\nendstream",
        ],
      ];
    }),
  ]);
}

/** The reader finds the objects by itself where the table of their places is missing. */
function assemblePdf(objects: readonly (string | (string | Uint8Array)[])[]): Uint8Array {
  const parts = objects.flatMap((object, at) => [`${at + 1} 0 obj `, ...[object].flat(), " endobj\n"]);
  const all = ["%PDF-1.4\n", ...parts, "trailer << /Root 1 0 R /Info 2 0 R >>\n%%EOF"];
  return new Uint8Array(Buffer.concat(all.map((part) => Buffer.from(part as string))));
}
