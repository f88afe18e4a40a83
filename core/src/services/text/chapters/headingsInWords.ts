/** How a language names and counts its parts and chapters; words are parted by blanks, and may hold patterns. */
interface CountingWords {
  volumes: string;
  chapters: string;
  numbers: string;
}

/** Headings with numbers in words, of which the keyword tables know few: "PART ONE", "Erstes Buch", "Глава двадцать первая". */
const COUNTING_WORDS: Record<string, CountingWords> = {
  eng: {
    volumes: "part book volume",
    chapters: "chapter canto act letter stave",
    numbers:
      "one two three four five six seven eight nine ten eleven twelve first second third fourth fifth sixth seventh " +
      String.raw`eighth ninth tenth eleventh twelfth last \p{L}{3,4}(?:teen(?:th)?|ty|tieth)`,
  },
  deu: {
    volumes: "buch teil theil band abteilung",
    chapters: "kapitel capitel abschnitt gesang akt aufzug geschichte bild brief abenteuer vorstellung vigilie",
    numbers: String.raw`\p{L}+te[rs]?`,
  },
  fra: {
    volumes: "partie livre tome volume",
    chapters: "chapitre acte chant lettre",
    numbers: String.raw`premier premi[èe]re seconde? unique dernier derni[èe]re \p{L}+i[èe]me`,
  },
  spa: {
    volumes: "parte libro tomo",
    chapters: "cap[íi]tulo acto canto jornada carta",
    numbers:
      "uno dos tres cuatro cinco seis siete ocho nueve diez " +
      String.raw`\p{L}*(?:primer[oa]?|segund[oa]|tercer[oa]?|(?:cuart|quint|sext|s[ée]ptim|octav|noven|d[ée]cim|[úu]ltim|[ée]sim)[oa])`,
  },
  ita: {
    volumes: "parte libro volume tomo",
    chapters: "capitolo atto canto",
    numbers: String.raw`(?:prim|second|terz|quart|quint|sest|settim|ottav|non|\p{L}*decim|ultim|\p{L}+esim)[oa]`,
  },
  por: {
    volumes: "parte livro tomo volume",
    chapters: "cap[íi]tulo act?o canto",
    numbers: String.raw`(?:primeir|segund|terceir|quart|quint|sext|s[ée]tim|oitav|non|d[ée]cim|[úu]ltim|\p{L}+[ée]sim)[oa]`,
  },
  nld: {
    volumes: "deel boek",
    chapters: "hoofdstuk bedrijf zang brief",
    numbers: String.raw`een twee drie vier vijf zes eerste \p{L}+de \p{L}+ste`,
  },
  rus: {
    volumes: "часть книга том отдел",
    chapters: "глава действие песнь письмо картина",
    numbers: String.raw`\p{L}+(?:ая|ья|ый|ий|ой|ое|ье)`,
  },
  ukr: {
    volumes: "частина книга том",
    chapters: "розділ глава дія",
    numbers: String.raw`\p{L}+(?:ша|га|тя|та|ма|ий|ій)`,
  },
  pol: {
    volumes: "część księga tom",
    chapters: "rozdział akt",
    numbers:
      "(?:pierwsz|czwart|piąt|szóst|siódm|ósm|dziewiąt|dziesiąt|\\p{L}+nast)[ya] drugi druga trzeci trzecia ostatni",
  },
  ces: {
    volumes: "část díl kniha",
    chapters: "kapitola dějství jednání",
    numbers: "první druh[áýé] třetí (?:čtvrt|pát|šest|sedm|osm|devát|desát|\\p{L}+náct)[áýé]",
  },
  swe: {
    // Danish is taken for Swedish.
    volumes: "del(?:en)? bok(?:en)? bog",
    chapters: "kapitel kapitlet akten?",
    numbers: String.raw`första andra andet anden tredje \p{L}+[dt]e`,
  },
  dan: { volumes: "del bog", chapters: "kapitel akt", numbers: String.raw`første anden andet tredje \p{L}+[dt]e` },
  nob: {
    volumes: "del bok",
    chapters: "kapittel kapitel akt",
    numbers: String.raw`første annen annet tredje \p{L}+[dt]e`,
  },
  fin: {
    volumes: "osa kirja",
    chapters: "luku näytös runo",
    numbers: String.raw`ensimm[äa]inen toinen \p{L}+s \p{L}+toista`,
  },
  hun: { volumes: "rész könyv kötet", chapters: "fejezet felvonás", numbers: String.raw`első \p{L}+[aoöe]dik` },
  tur: { volumes: "kısım cilt kitap", chapters: "bölüm perde", numbers: String.raw`\p{L}+[ıiİuü]nc[ıiİuü]` },
  ell: {
    volumes: "μέρος μερος βιβλίον? βιβλιον? τόμος τομος",
    chapters: "κεφάλαιον? κεφαλαιον?",
    numbers: String.raw`\p{L}{1,3}['΄ʹ´’] \p{L}+ο[νς]?`,
  },
};

/** "第 1 章", "正文 第一章 归来", "【第一章】归来", "제 1 장" */
const CHAPTERS_BY_CHARACTER: Record<string, RegExp> = {
  // Many files have a dash in place of 一.
  cmn: /^(?:第 \d{1,3} 章|(?:正文\s*|【)?第[一二三四五六七八九十百千零〇两\d—]+[章回节節])(?=[\s：:】]|$)/u,
  kor: /^제 \d{1,3} ?[장화회](?=[\s.:]|$)/u,
  jpn: /^(?:第 \d{1,3} 章|第[一二三四五六七八九十百\d]+[回節篇]|[其そ]の[一二三四五六七八九十]{1,3})(?=\s|$)/u,
};

/** A heading without a blank before its title, as in "第一回女魁星北斗垂景象". A book that has one leaves it out everywhere. */
export const JOINED_TITLE = /^第[一二三四五六七八九十百千零〇两\d]{1,7}[章回节節][^\s。，、；：！？]{1,30}$/u;

/** "卷一", "巻の一" */
const VOLUMES_BY_CHARACTER: Record<string, RegExp> = {
  cmn: /^卷[一二三四五六七八九十百上中下\d]+(?=\s|$)/u,
  jpn: /^巻の?[一二三四五六七八九十百上中下\d]+(?=\s|$)/u,
  kor: /^제 \d{1,2} ?[부권](?=[\s.:]|$)/u,
};

const END = String.raw`(?=\s*(?:[.;—–-]|:\s*\S|$))`;

/** "Chap. IV", "Kap. 4" */
export const SHORTENED_CHAPTER = new RegExp(String.raw`^(?:chap|cap|kap|гл)\.\s*(?:[ivxlcdm]+|\d{1,3})${END}`, "iu");

/** "Appendix B. Keys", not "Appendix B, which …" */
export const APPENDIX = new RegExp(
  "^(?:appendix|anhang|annexe|appendice|ap[éê]ndi[cz]e|anexo|bijlage|bilaga|bilag|příloha|dodatek|παράρτημα|" +
    String.raw`приложение|додаток|附[录錄]|付録|부록|phụ lục)\s+(?:[a-z]|[ivx]+|\d{1,2})(?:[.:]\s|$)`,
  "iu",
);

export const volumesInWords = (iso3: string): RegExp[] => [
  ...patternsFor(iso3, "volumes"),
  ...[VOLUMES_BY_CHARACTER[iso3]].filter((pattern) => pattern !== undefined),
];
export const chaptersInWords = (iso3: string): RegExp[] => [
  ...patternsFor(iso3, "chapters"),
  ...[CHAPTERS_BY_CHARACTER[iso3]].filter((pattern) => pattern !== undefined),
];
export const LANGUAGES_COUNTING_IN_WORDS = Object.keys(COUNTING_WORDS);

function patternsFor(iso3: string, kind: "volumes" | "chapters"): RegExp[] {
  const words = COUNTING_WORDS[iso3];
  if (!words) return [];
  const anyOf = (list: string) => `(?:${list.replaceAll(" ", "|")})`;
  const unit = anyOf(words[kind]);
  const capitalized = words[kind].replace(/(?<=^| )\p{L}/gu, (letter) => letter.toUpperCase());
  const number = String.raw`(?:\p{L}+[\s-])?${anyOf(words.numbers)}`;
  return [
    // "BOOK THE FIRST" or "Erstes Buch"
    new RegExp(String.raw`^(?:${unit}\s+${number}|${number}\s+${unit})${END}`, "iu"),
    // "7. Kapitel", "2e hoofdstuk"
    new RegExp(String.raw`^\d{1,3}(?:\.|\p{Ll}{1,2}|-\p{Ll}{1,2})?\s*${unit}${END}`, "iu"),
    // The tables of some languages know "Глава 7" but not "ГЛАВА 7".
    new RegExp(String.raw`^${unit.toUpperCase()}\s+(?:[IVXLCDM]+|\d+)${END}`, "u"),
    new RegExp(String.raw`^${anyOf(capitalized)}\s+(?:[IVXLCDM]+|\d+)\.?$`, "u"),
  ];
}
