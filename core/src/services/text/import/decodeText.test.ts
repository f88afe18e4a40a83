import { expect, test } from "vitest";
import { decodeText } from "./decodeText.ts";
import { encode, utf16 } from "./testing/bookFiles.ts";

const GERMAN = "„Grüße aus Köln“, schrieb sie – und vergaß die Straße.\n";
const FRENCH = "Le café était fermé ; à côté, l’élève créée par Noël lisait.\n";
const OLD_FRENCH = "Sa sœur, Noël et le bœuf : l'œuvre de García était à côté, créée pour 5 €.\n";
const LATE_HEART = `${"Le café était fermé, créé à côté.\n".repeat(9)}Sa sœur lisait.`;
const DUTCH = "Er was maar één man met één schip, en die éne zag niemand.\n";
const INDENTED = `${"\u00a0".repeat(12)}${DUTCH}`.repeat(9);
const FINNISH = "Hän näki tämän ja käveli ääneti pimeää metsää päin.\n";
const CZECH = "Příliš žluťoučký kůň úpěl ďábelské ódy, řekla její sestra.\n";
const POLISH = "Zażółć gęślą jaźń, żeby łódź płynęła.\n";
const TURKISH = "Işığı gördüğünde çocuk şaşırdı ve İstanbul'a doğru yürüdü.\n";
const ENGLISH = "It wasn’t the first time that she had seen the house.\n";
const QUOTED = "“It wasn’t the first time,” she said, “that I’ve seen the house.”\n";
const NAMES = "Señor Ibáñez lived in São Paulo.\n";
const HEBREW = "השועל רץ ביער וחיפש את הדרך הביתה.\n";
const ARABIC = "ركض الثعلب في الغابة وهو يبحث عن الطريق إلى البيت.\n";
const RUSSIAN = "Лиса бежала через лес и искала для себя дорогу. «Где я?» — сказала она.\n";
const JAPANESE = "吾輩は猫である。名前はまだ無い。どこで生れたかとんと見当がつかぬ。\n";
const SIMPLIFIED = "他说，这是我们的城市。在那里，人们都不知道他是谁。\n";
const POEMS =
  "题目：《塞上》\n作者：柳开（９４６－９９９）\n鸣骹直上一千尺，天静无风声更干。\n碧眼胡儿三百骑，尽提金勒向云看。\n" +
  "题目：《寒食》\n作者：王禹偁（９５４－１００１）\n今年寒食在商山，山里风光亦可怜：\n稚子就花拈蛱蝶，人家依树系秋千。\n";
const GREEK = "Άκουσε η αλεπού και έτρεξε μέσα στο δάσος, ψάχνοντας τον δρόμο για το σπίτι.\n";
const TRADITIONAL = "他說，這是我們的城市。在那裡，人們都不知道他是誰。\n";
const KOREAN = "여우는 숲을 지나서 집으로 가는 길을 찾고 있었다. 그는 누구인가?\n";
const PREFACED = "This preface is in English.\n".repeat(3000) + RUSSIAN.repeat(3);

/** The platform doesn't know that encoding. */
const inDos = (text: string) => {
  const letters = "Ç ü é â ä à å ç ê ë è ï î ì Ä Å É æ Æ ô ö ò û ù ÿ Ö Ü".split(" ");
  const bytes: Record<string, number> = { ß: 0xe1, á: 0xa0, í: 0xa1, ó: 0xa2, ú: 0xa3, ñ: 0xa4, Ñ: 0xa5, "¿": 0xa8 };
  for (const [at, letter] of letters.entries()) bytes[letter] ??= 0x80 + at;
  return Uint8Array.from(text, (character) => bytes[character] ?? character.charCodeAt(0));
};

/** Each stretch of Japanese between two escapes. */
const asJapaneseMail = (text: string) =>
  Buffer.from(
    text.replace(/\P{ASCII}+/gu, (words) => {
      const letters = Array.from(encode(words, "euc-jp"), (byte) => String.fromCharCode(byte - 0x80));
      return `\u001b$B${letters.join("")}\u001b(B`;
    }),
  );

test.each([
  ["UTF-8", new TextEncoder().encode(GERMAN), GERMAN],
  [
    "UTF-8 with marks that were taken for controls",
    new TextEncoder().encode("\u0093Wir gehen\u0094, sagte sie \u0096 und ging.\n"),
    "\u0093Wir gehen\u0094, sagte sie \u0096 und ging.\n",
  ],
  [
    "a manual as printers set it in bold, and terminals in colour",
    new TextEncoder().encode("L\bLS\bS lists _\bf_\bi_\bl_\be_\bs.\n\u001b[1;32mls\u001b[m does.\n"),
    "LS lists files.\nls does.\n",
  ],
  ["UTF-8 with a mark", new TextEncoder().encode(`\ufeff${JAPANESE}`), JAPANESE],
  ["UTF-16LE with a mark", utf16(`\ufeff${JAPANESE}`, true), JAPANESE],
  ["UTF-16BE with a mark", utf16(`\ufeff${RUSSIAN}`, false), RUSSIAN],
  ["a line of Chinese in UTF-16BE with a mark", utf16("\ufeff他说，这是我们的城市。", false), "他说，这是我们的城市。"],
  ["UTF-16LE", utf16(GERMAN, true), GERMAN],
  ["UTF-16BE", utf16(RUSSIAN, false), RUSSIAN],
  ["Chinese in UTF-16LE", utf16(SIMPLIFIED, true), SIMPLIFIED],
  ["Chinese in UTF-16BE", utf16(SIMPLIFIED, false), SIMPLIFIED],
  ["a long paragraph in UTF-16LE", utf16(ENGLISH.trim().repeat(30), true), ENGLISH.trim().repeat(30)],
  ["UTF-8 with a lost zero", new TextEncoder().encode(`${ENGLISH.repeat(30)}\0`), `${ENGLISH.repeat(30)}\0`],
  ["German in Mac OS Roman", encode(GERMAN, "macintosh"), GERMAN],
  ["English in Mac OS Roman", encode(QUOTED, "macintosh"), QUOTED],
  ["German in windows-1252", encode(GERMAN, "windows-1252"), GERMAN],
  ["French in windows-1252", encode(FRENCH, "windows-1252"), FRENCH],
  ["Dutch in windows-1252", encode(DUTCH, "windows-1252"), DUTCH],
  ["Dutch that is indented with blanks of its own in windows-1252", encode(INDENTED, "windows-1252"), INDENTED],
  ["Finnish in windows-1252", encode(FINNISH, "windows-1252"), FINNISH],
  ["names from anywhere in windows-1252", encode(QUOTED.repeat(20) + NAMES, "windows-1252"), QUOTED.repeat(20) + NAMES],
  ["Russian behind a long English preface", encode(PREFACED, "windows-1251"), PREFACED],
  ["one quotation mark in windows-1252", encode(ENGLISH, "windows-1252"), ENGLISH],
  ["French in ISO-8859-15", encode(OLD_FRENCH, "iso-8859-15"), OLD_FRENCH],
  ["French with a single œ in ISO-8859-15", encode(LATE_HEART, "iso-8859-15"), LATE_HEART],
  ["Czech in windows-1250", encode(CZECH, "windows-1250"), CZECH],
  ["Polish in ISO-8859-2", encode(POLISH, "iso-8859-2"), POLISH],
  ["Turkish in windows-1254", encode(TURKISH, "windows-1254"), TURKISH],
  ["a bilingual text in windows-1252", encode(GERMAN + FRENCH, "windows-1252"), GERMAN + FRENCH],
  ["windows-1251", encode(RUSSIAN, "windows-1251"), RUSSIAN],
  ["KOI8-R", encode(RUSSIAN.replace(/[«»—]/g, "-"), "koi8-r"), RUSSIAN.replace(/[«»—]/g, "-")],
  ["Russian in Mac OS Cyrillic", encode(RUSSIAN, "x-mac-cyrillic"), RUSSIAN],
  ["Russian in DOS", encode(RUSSIAN.replace(/[«»—]/g, "-"), "ibm866"), RUSSIAN.replace(/[«»—]/g, "-")],
  ["Russian in ISO-8859-5", encode(RUSSIAN.replace(/[«»—]/g, "-"), "iso-8859-5"), RUSSIAN.replace(/[«»—]/g, "-")],
  ["Greek in windows-1253", encode(GREEK, "windows-1253"), GREEK],
  ["Greek in ISO-8859-7", encode(GREEK, "iso-8859-7"), GREEK],
  ["German in DOS", inDos("Grüße aus Köln, schrieb sie.\n"), "Grüße aus Köln, schrieb sie.\n"],
  ["French in DOS", inDos("Le café était fermé à côté.\n"), "Le café était fermé à côté.\n"],
  [
    "Czech in DOS",
    Buffer.from(
      "P\xfd\xa1li\xe7 \xa7lu\x9cou\x9fk\xec k\x85\xe5 \xa3p\xd8l \xd4\xa0belsk\x82 \xa2dy, \xfdekla jej\xa1 sestra.\n",
      "latin1",
    ),
    CZECH,
  ],
  [
    "Polish in DOS",
    Buffer.from("Za\xbe\xa2\x88\x86 g\xa9\x98l\xa5 ja\xab\xe4, \xbeeby \x88\xa2d\xab p\x88yn\xa9\x88a.\n", "latin1"),
    POLISH,
  ],
  [
    "Spanish in DOS",
    inDos("¿Dónde está el niño? ÑANDÚ, dijo él.\n".replace("Ú", "ú")),
    "¿Dónde está el niño? ÑANDú, dijo él.\n",
  ],
  [
    "a sign that is a letter elsewhere among quotation marks in windows-1252",
    encode(`${QUOTED.repeat(20)}It cost 5 ¤.`, "windows-1252"),
    `${QUOTED.repeat(20)}It cost 5 ¤.`,
  ],
  [
    "one French word in a long text in windows-1252",
    encode(`${"She sat there. ".repeat(2000)}A café.`, "windows-1252"),
    `${"She sat there. ".repeat(2000)}A café.`,
  ],
  [
    "names from anywhere in a text without other signs in windows-1252",
    encode("She sat there. ".repeat(200) + NAMES, "windows-1252"),
    "She sat there. ".repeat(200) + NAMES,
  ],
  [
    "a line with the sign that ended files in DOS",
    new TextEncoder().encode("It rained.\n\u001a"),
    "It rained.\n\u001a",
  ],
  ["one French word in DOS", inDos(`${"She sat there. ".repeat(80)}A café.`), `${"She sat there. ".repeat(80)}A café.`],
  ["ISO-2022-JP", asJapaneseMail(JAPANESE), JAPANESE],
  ["Big5 behind the mark of UTF-16", Uint8Array.of(0xff, 0xfe, ...encode(TRADITIONAL, "big5")), TRADITIONAL],
  ["windows-1252 behind the mark of UTF-8", Uint8Array.of(0xef, 0xbb, 0xbf, ...encode(GERMAN, "windows-1252")), GERMAN],
  ["Hebrew in windows-1255", encode(HEBREW, "windows-1255"), HEBREW],
  ["Arabic in windows-1256", encode(ARABIC, "windows-1256"), ARABIC],
  ["Shift JIS", encode(JAPANESE, "shift_jis"), JAPANESE],
  ["EUC-JP", encode(JAPANESE, "euc-jp"), JAPANESE],
  ["GB18030", encode(SIMPLIFIED, "gb18030"), SIMPLIFIED],
  ["Big5", encode(TRADITIONAL, "big5"), TRADITIONAL],
  ["old Chinese poems in GB 18030", encode(POEMS, "gb18030"), POEMS],
  ["EUC-KR", encode(KOREAN, "euc-kr"), KOREAN],
])("%s is read as it was written", (_name, bytes, text) => {
  expect(decodeText(bytes)).toBe(text);
});

test.each([
  ["Danish", "windows-1252", "Den gamle mand gik ned til åen, og børnene så på hans både. Æblerne var røde.\n"],
  [
    "Icelandic",
    "windows-1252",
    "Það var kalt í gær og þögn yfir öllu. Hún sá ána, fór út og kom ekki fyrr en í býtið.\n",
  ],
  ["Italian", "windows-1252", "Così partì perché la città non c’è più, né l’età né la virtù.\n"],
  [
    "Portuguese",
    "windows-1252",
    "Não há razão para ficarmos à espera das canções; você e a avó põem-se já a caminho.\n",
  ],
  ["Spanish", "windows-1252", "¿Dónde está el niño? Él corrió hacia aquí según dijo, y el pingüino también.\n"],
  [
    "Catalan",
    "windows-1252",
    "Això és així: l’avi llegí la lliçó a la cançó, però no pogué dir què creïa ni qui ho sentí.\n",
  ],
  ["Croatian", "windows-1250", "Čovjek je šutio, đaci su pričali o kući, a žena će doći sutra.\n"],
  [
    "Hungarian",
    "windows-1250",
    "Az öreg férfi lassan ment a kikötőbe, mert látni akarta a hajót. Hűvös, szürke idő volt, és esős.\n",
  ],
  ["Romanian", "windows-1250", "Bătrânul merse încet spre port, fiindcă voia să vadă corabia şi pe toţi ai lui.\n"],
  [
    "Slovak",
    "windows-1250",
    "Starý muž kráčal pomaly k prístavu, lebo chcel vidieť loď. Ľudia mlčali, vôňa mora, stĺp dymu.\n",
  ],
])("%s is read in the encoding of its Windows", (_language, encoding, text) => {
  expect(decodeText(encode(text, encoding))).toBe(text);
});

test("line ends become line feeds", () => {
  expect(decodeText(new TextEncoder().encode("a\r\n\r\nb\rc\r\r\nd\n\fe\ff"))).toBe("a\n\nb\nc\nd\ne\nf");
});

test("what is valid UTF-8 is that, whatever was declared; else the declaration counts", () => {
  expect(decodeText(new TextEncoder().encode(GERMAN), "iso-8859-1")).toBe(GERMAN);
  expect(decodeText(Uint8Array.of(0xb1, 0xea), "iso-8859-2")).toBe("ąę");
  expect(decodeText(encode(GERMAN, "windows-1252"), "no-such-encoding")).toBe(GERMAN);
  // Windows has letters where the declared encoding has controls.
  expect(decodeText(encode(POLISH, "windows-1250"), "iso-8859-2")).toBe(POLISH);
});

test("a long text may hold a torn character", () => {
  const bytes = new TextEncoder().encode(RUSSIAN.repeat(9));
  expect(decodeText(bytes.subarray(0, -20 * 2 - 1))).toContain("Лиса бежала");
  const english = ENGLISH.repeat(200);
  for (const text of [english, english.replaceAll("’", "'"), ENGLISH + english.replaceAll("’", "'")]) {
    expect(decodeText(Uint8Array.of(...new TextEncoder().encode(text), 0x81)).slice(0, -1)).toBe(text);
  }
});

test.each([
  ["a picture", Uint8Array.from({ length: 5000 }, (_, at) => (at * at * 31 + at * 7) % 256)],
  ["zeros", new Uint8Array(100)],
  ["Lithuanian in windows-1257", encode("Žąsų šešėlis būtų įdomus, jei ežys miegotų čia.", "windows-1257")],
])("%s is refused", (_name, bytes) => {
  expect(() => decodeText(bytes)).toThrow("no known encoding");
});
