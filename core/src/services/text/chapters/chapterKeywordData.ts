/**
 * How headings begin, by ISO 639-3 code. A text without any of `. { + * [ \` is a plain keyword; any other is a piece
 * of a pattern, in which `{CN_NUM}`, `{JP_NUM}` and `{KR_NUM}` stand for numerals of those scripts.
 */
export type KeywordEntry =
  | string
  | {
      /** A keyword that counts only with a numeral after it. */
      num: string;
      /** Accepted in place of the numeral. */
      extras?: readonly string[];
      /** Must not follow the numeral. */
      rejectAfter?: string;
    };

/**
 * The fields take different ways to a RegExp. Entries of the two tables are expanded and get a "^"
 * in front, so alternatives at the top of a text need a group of their own, or the "^" would bind
 * only the first. The universal patterns are compiled as they stand and carry their own "^". The
 * markers are set between "^" and an optional full stop at the end of the line, so "Contents." is
 * one and "Contents of the box" isn't. Numeral placeholders work only in string entries of the
 * tables: elsewhere the braces would be a syntax error under the Unicode flag.
 */
export interface ChapterKeywordData {
  /**
   * A plain keyword must be followed by white space or the end of the line: "Kapitel" finds
   * "Kapitel 3" but not "Kapitelle". A single metacharacter, even a dot, takes that ending away,
   * so such a text has to bring its own, as "\b" in the Dutch row. It also decides whether the
   * entry is used when the language is unknown: the fragments for all languages leave out what has
   * the plain ending, but keep patterns and entries with a numeral. An empty row gives the same as
   * none, which is no patterns from this table.
   */
  chapterKeywords: Record<string, readonly KeywordEntry[]>;
  /**
   * Many entries are also in the chapter table, so "Part II" matches both in English, and a match
   * there doesn't rule out a volume. The rows still differ on purpose-relevant points: the Chinese
   * one here has no condition on what follows, so "第三卷风起" begins a volume but no chapter. In
   * Italian, where "i" is also an article and case is ignored, a single "I" counts only before a
   * mark or the end of the line: "Parte I." matches, "Parte i suoi" doesn't. The Greek, Arabic,
   * Persian, Hindi and Bengali rows are plain keywords, and so are missing from the fragments for
   * all languages.
   */
  volumeKeywords: Record<string, readonly KeywordEntry[]>;
  /** Headings in any language. */
  universalPatterns: readonly string[];
  /** The heading of a printed table of contents. */
  tocMarkers: readonly string[];
  /**
   * Codes whose entries from both tables ignore case, so that "Chapter" also finds "CHAPTER" and a
   * Roman numeral may be in small letters. For other languages each spelling needs an entry, as
   * "Capítulo" and "CAPÍTULO" in Spanish. A code without a row does nothing, since the list is
   * only asked whether it has a language. The flag is part of what makes two fragments equal:
   * "Parte" with a numeral stays twice among those for all languages, once for Spanish and once
   * for Portuguese. Universal patterns heed case and markers ignore it, whatever is listed here.
   */
  caseInsensitiveLangs: readonly string[];
}

/**
 * Keeps the backslashes, which an ordinary string would swallow: there "\s" is just "s" and "\b" a
 * backspace. They must also arrive singly because the pattern builder looks for the very texts
 * "\w", "\W" and "\b" and puts in versions that know letters beyond ASCII. Braces without a dollar
 * sign stay as they are, so the placeholders get through.
 */
const raw = String.raw;

/**
 * Put before the numerals as alternatives after "Livre", in both tables. Since French ignores
 * case, "LIVRE PREMIER" matches as well. White space, a mark or the end of the line must follow,
 * so "Livre premiers" doesn't. Extras go into the pattern unescaped, and a metacharacter in one
 * would act as such.
 */
const FRENCH_ORDINALS = [
  "premier",
  "deuxième",
  "troisième",
  "quatrième",
  "cinquième",
  "sixième",
  "septième",
  "huitième",
  "neuvième",
  "dixième",
];
/**
 * Feminine forms, to agree with "Часть", the one keyword that takes them. Russian heeds case, so
 * they match as written here: "Часть вторая". "Том" and "Книга" accept numerals only.
 */
const RUSSIAN_ORDINALS = ["первая", "вторая", "третья", "четвёртая", "пятая", "шестая"];
/** "Tome 2 (1857)" is a book in a list, not a heading. */
const TOME: KeywordEntry = { num: "Tome", rejectAfter: raw`[\s]*\(\d{4}` };

/**
 * Words are split at spaces, so a keyword of several words, such as "Lời nói đầu", has to stand
 * outside the split text or each word would become a keyword. What follows a match matters as much
 * as the match: "第十二章 风起" is a heading, but "第三回合" isn't, because "合" comes right after "回". For
 * "Tome 12 (1857)" the year rejects the numeral 12. The search then tries 1 alone, which the year
 * no longer rejects, and fails only because a digit follows instead of a space, a mark or the end.
 * Spanish "PRIMERA PARTE" must fill the line to its end.
 */
export const CHAPTER_KEYWORD_DATA: ChapterKeywordData = {
  chapterKeywords: {
    cmn: [
      raw`第{CN_NUM}[章回节篇卷部集册编则折话幕](?=[\s\u3000：:\-]|$)`,
      ..."序章 序言 序 前言 引言 引子 楔子 开篇 后记 後记 跋 尾声 终章 終章 结语 附录 附记".split(" "),
      ..."番外 番外篇 外传 外傳 特别篇".split(" "),
    ],
    jpn: [
      raw`第{JP_NUM}[章話節巻部編幕場](?=[\s\u3000：:\-]|$)`,
      ..."序章 終章 プロローグ エピローグ あとがき 後書き 前書き まえがき はじめに 解説 付録".split(" "),
      ..."幕間 間章 断章 閑話 外伝 番外編 特別編 前編 後編".split(" "),
    ],
    kor: [
      raw`제{KR_NUM}[장화회편부권막절](?=[\s]|$)`,
      raw`\d{1,4}[장화회편]`,
      ..."프롤로그 에필로그 서장 종장 서문 머리말 맺음말 후기 부록 외전 번외 번외편 특별편".split(" "),
    ],
    eng: [
      "Chapter",
      { num: "Part" },
      raw`Part\s+the\b`,
      { num: "Volume" },
      { num: "Book" },
      raw`Book\s+the\b`,
      { num: "Act" },
      { num: "Scene" },
      { num: "Stave" },
      "Prologue",
      "Epilogue",
    ],
    fra: [
      { num: "Chapitre" },
      { num: "Partie" },
      TOME,
      { num: "Livre", extras: FRENCH_ORDINALS },
      { num: "Acte" },
      "Épilogue",
    ],
    deu: [
      "Kapitel",
      raw`\w+s?tes?\s+Kapitel`,
      { num: "Teil" },
      { num: "Band" },
      { num: "Buch" },
      { num: "Akt" },
      "Prolog",
      "Epilog",
      "Vorwort",
      "Nachwort",
    ],
    spa: [
      { num: "Capítulo", extras: ["[Pp]rimero"] },
      { num: "Capitulo", extras: ["[Pp]rimero"] },
      { num: "CAPÍTULO" },
      { num: "CAPITULO" },
      { num: "Parte" },
      { num: "Tomo" },
      { num: "Libro" },
      raw`PRIMERA\s+PARTE$`,
      raw`SEGUNDA\s+PARTE$`,
      raw`TERCERA\s+PARTE$`,
      raw`CUARTA\s+PARTE$`,
      { num: "Acto" },
      "PRÓLOGO",
      "PROLOGO",
      "Epílogo",
      "Epilogo",
    ],
    ita: [
      { num: "Capitolo", extras: ["[Pp]rimo"] },
      { num: "CAPITOLO", extras: ["PRIMO"] },
      { num: "Atto" },
      "INTRODUZIONE",
      raw`(?:Inferno|Purgatorio|Paradiso)\s*[•·]\s*Canto\s+[IVXLCDM]+\b`,
    ],
    por: [
      { num: "Capítulo" },
      { num: "Capitulo" },
      { num: "Parte" },
      { num: "Volume" },
      { num: "Livro" },
      ..."Prólogo Prologo Epílogo Epilogo Prefácio Prefacio Posfácio Posfacio Apêndice Apendice".split(" "),
    ],
    nld: [raw`[Hh]oofdstuk\b`, raw`[A-Z]\w*\s+HOOFDSTUK`, { num: "Deel" }, { num: "Boek" }, "Proloog", "Epiloog"],
    swe: ["Kapitel", raw`\w+\s+KAPITLET`, { num: "Del" }, { num: "Bok" }, "Prolog", "Epilog", "Förord", "Efterord"],
    ron: ["Capitolul", "Capitol", { num: "Partea" }, { num: "Volumul" }, "Prolog", "Epilog"],
    rus: [
      { num: "Глава" },
      { num: "Часть", extras: RUSSIAN_ORDINALS },
      { num: "Том" },
      { num: "Книга" },
      { num: "Действие" },
      ..."Пролог Эпилог Предисловие Послесловие Вступление Приложение".split(" "),
    ],
    pol: [
      "Rozdział",
      { num: "Część" },
      { num: "Tom" },
      { num: "Księga" },
      raw`KSIĘGA\s+(?:PIERWSZA|PIÉRWSZA|DRUGA|TRZECIA|CZWARTA|PIĄTA|SZÓSTA|SIÓDMA|ÓSMA|DZIEWIĄTA|DZIESIĄTA|JEDENASTA|DWUNASTA|[IVXLCDM]+|\d+)\b`,
      "Prolog",
      "Epilog",
    ],
    fin: [{ num: "Luku" }, raw`\w+\s+runo\b`, { num: "Osa" }, "Prologi", "Epilogi", "Esipuhe", "Johdanto"],
    dan: ["Kapitel", { num: "Del" }, "Prolog", "Epilog", "Forord", "Efterord"],
    nob: ["Kapittel", { num: "Del" }, "Prolog", "Epilog", "Forord", "Etterord"],
    ukr: "Розділ Глава Частина Том Книга Дія Сцена Пролог Епілог Передмова Післямова Вступ Додаток".split(" "),
    ces: [
      ..."Kapitola Část Díl Svazek Kniha Dějství Jednání Akt Scéna Výstup".split(" "),
      ..."Prolog Epilog Předmluva Doslov Úvod Dodatek".split(" "),
    ],
    bul: "Глава Част Том Книга Действие Сцена Пролог Епилог Предговор Послеслов Въведение Увод Приложение".split(" "),
    srp: [
      ..."Глава Поглавље Део Том Књига Чин Сцена Појава Пролог Епилог Предговор Поговор Увод Додатак Прилог".split(" "),
      ..."Glava Poglavlje Deo".split(" "),
    ],
    hrv: "Poglavlje Glava Dio Svezak Knjiga Čin Prizor Prolog Epilog Predgovor Pogovor Uvod Dodatak Prilog".split(" "),
    bos: "Poglavlje Glava Dio Tom Knjiga Čin Scena Prolog Epilog Predgovor Pogovor Uvod".split(" "),
    bel: [
      ..."Раздзел Глава Частка Том Кніга Дзея Акт Сцэна".split(" "),
      ..."Пралог Эпілог Прадмова Пасляслоўе Уводзіны Уступ Дадатак".split(" "),
    ],
    tur: "Bölüm Kısım Cilt Kitap Perde Sahne Önsöz Sonsöz Giriş Sonuç Ek".split(" "),
    kaz: "Тарау Бөлім Том Кітап Перде Көрініс Пролог Эпилог Алғысөз Кіріспе Қосымша".split(" "),
    uzn: "Bob Bo‘lim Qism Jild Kitob Parda Sahna Prolog Epilog Muqaddima So‘zboshi Kirish Ilova".split(" "),
    azj: [..."Fəsil Bölmə Hissə Cild Kitab Pərdə Səhnə Proloq Epiloq Giriş Əlavə".split(" "), "Ön söz", "Son söz"],
    hin: [
      ..."अध्याय परिच्छेद भाग खंड पुस्तक अंक दृश्य".split(" "),
      ..."प्रस्तावना उपसंहार भूमिका प्राक्कथन आमुख परिचय परिशिष्ट".split(" "),
    ],
    ben: "অধ্যায় পরিচ্ছেদ পর্ব খণ্ড অঙ্ক দৃশ্য প্রস্তাবনা উপসংহার ভূমিকা মুখবন্ধ উপক্রমণিকা পরিশিষ্ট".split(" "),
    mar: "अध्याय प्रकरण भाग खंड अंक प्रवेश प्रस्तावना उपसंहार भूमिका परिशिष्ट".split(" "),
    urd: [..."باب فصل حصہ جلد کتاب ایکٹ منظر دیباچہ مقدمہ اختتامیہ ضمیمہ".split(" "), "پیش لفظ"],
    npi: "अध्याय परिच्छेद भाग खण्ड अङ्क दृश्य प्रस्तावना उपसंहार भूमिका परिशिष्ट".split(" "),
    pan: "ਅਧਿਆਇ ਕਾਂਡ ਭਾਗ ਖੰਡ ਅੰਕ ਦ੍ਰਿਸ਼ ਮੁੱਖਬੰਦ ਭੂਮਿਕਾ ਅੰਤਿਕਾ".split(" "),
    guj: "પ્રકરણ અધ્યાય ભાગ ખંડ પુસ્તક અંક દૃશ્ય પ્રસ્તાવના ઉપસંહાર ભૂમિકા પરિશિષ્ટ".split(" "),
    tam: "அத்தியாயம் பாகம் பகுதி தொகுதி நூல் அங்கம் காட்சி முன்னுரை முடிவுரை அறிமுகம் பின்னிணைப்பு".split(" "),
    tel: "అధ్యాయం భాగం సంపుటి అంకం దృశ్యం ముందుమాట పరిచయం ఉపసంహారం అనుబంధం".split(" "),
    kan: "ಅಧ್ಯಾಯ ಭಾಗ ಸಂಪುಟ ಅಂಕ ದೃಶ್ಯ ಮುನ್ನುಡಿ ಪರಿಚಯ ಉಪಸಂಹಾರ ಅನುಬಂಧ".split(" "),
    mal: "അധ്യായം ഭാഗം വാല്യം അങ്കം രംഗം ആമുഖം ഉപസംഹാരം അനുബന്ധം".split(" "),
    sin: ["ග්\u200dරන්ථය", ..."පරිච්ඡේදය කොටස වෙළුම අංකය පෙරවදන හැඳින්වීම පසුවදන".split(" ")],
    bho: ["अध्याय", "भाग", "खंड"],
    mai: ["अध्याय", "भाग", "खण्ड"],
    mag: ["अध्याय", "भाग"],
    skr: ["باب", "حصہ", "جلد"],
    tha: "บทที่ บท ตอนที่ ตอน ภาค เล่ม องก์ ฉาก บทนำ คำนำ อารัมภบท บทส่งท้าย ภาคผนวก".split(" "),
    vie: [
      ..."Chương Phần Tập Quyển Hồi Màn Cảnh".split(" "),
      "Lời nói đầu",
      "Lời mở đầu",
      "Lời tựa",
      "Lời bạt",
      "Giới thiệu",
      "Phụ lục",
    ],
    ind: [..."Bab Bagian Jilid Buku Babak Adegan Prolog Epilog Pendahuluan Lampiran".split(" "), "Kata Pengantar"],
    zlm: "Bab Bahagian Jilid Buku Babak Adegan Prolog Epilog Prakata Lampiran".split(" "),
    tgl: [..."Kabanata Bahagi Tomo Aklat Tagpo Prologo Epilogo".split(" "), "Paunang Salita"],
    ceb: ["Kapitulo", "Bahin", "Basahon", "Pasiuna"],
    ilo: ["Kapitulo", "Paset"],
    mya: ["အခန်း", "အပိုင်း", "အတွဲ", "နိဒါန်း", "နိဂုံး"],
    jav: ["Bab", "Bagéan", "Jilid", "Purwaka"],
    sun: ["Bab", "Jilid"],
    mad: ["Bab", "Jilid"],
    arb: [
      ..."الفصل الباب الجزء المجلد الكتاب المشهد".split(" "),
      ..."مقدمة المقدمة تمهيد توطئة مدخل خاتمة الخاتمة ملحق".split(" "),
    ],
    pes: [..."فصل بخش باب جلد کتاب دفتر پرده صحنه مقدمه درآمد پیوست".split(" "), "پیش\u200cگفتار", "پس\u200cگفتار"],
    ckb: ["بەش", "بەرگ", "پێشەکی", "کۆتایی", "پاشکۆ"],
    pbu: ["څپرکی", "برخه", "ټوک", "سریزه", "پایله"],
    amh: ["ምዕራፍ", "ክፍል", "ቅጽ", "መጽሐፍ", "መግቢያ", "መደምደሚያ"],
    swh: ["Sura", "Sehemu", "Juzuu", "Kitabu", "Dibaji", "Utangulizi", "Hitimisho"],
    hau: ["Babi", "Sashe", "Littafi", "Gabatarwa", "Kammalawa"],
    yor: ["Orí", "Apá", "Ìwé"],
    ibo: ["Isi", "Akụkụ"],
    som: ["Cutubka", "Qaybta", "Mugga", "Buugga", "Hordhac", "Gunaanad"],
    zul: ["Isahluko", "Ingxenye", "Incwadi", "Isingeniso"],
    kin: ["Igice", "Umutwe", "Igitabo", "Intangiriro"],
    lin: ["Mokapo", "Eteni"],
    nya: ["Mutu", "Gawo", "Buku"],
    run: ["Ikigabane", "Igice", "Igitabo", "Intangamarara"],
    fuv: ["Taƴre", "Deftere"],
    plt: ["Toko", "Fizarana", "Boky"],
    ell: "Κεφάλαιο Μέρος Τόμος Βιβλίο Πράξη Σκηνή Πρόλογος Επίλογος Εισαγωγή Παράρτημα".split(" "),
    hun: "Fejezet Rész Kötet Könyv Felvonás Jelenet Prológus Epilógus Előszó Utószó Bevezetés Függelék".split(" "),
    est: ["Peatükk", "Osa", "Proloog", "Epiloog"],
    koi: ["Юкӧн", "Глава"],
    hms: [],
    hnj: [],
    qug: ["Capítulo"],
    zyb: [],
  },
  volumeKeywords: {
    cmn: ["第{CN_NUM}[卷部集册编]"],
    jpn: ["第{JP_NUM}[巻部編]"],
    kor: ["제{KR_NUM}[부권]", raw`\d{1,4}[부권]`],
    eng: [{ num: "Part" }, raw`Part\s+the\b`, { num: "Volume" }, { num: "Book" }, raw`Book\s+the\b`],
    fra: [{ num: "Partie" }, TOME, { num: "Livre", extras: FRENCH_ORDINALS }],
    deu: [{ num: "Teil" }, { num: "Band" }, { num: "Buch" }],
    spa: [{ num: "Parte" }, { num: "Tomo" }, { num: "Libro" }, raw`PRIMERA\s+PARTE$`, raw`SEGUNDA\s+PARTE$`],
    ita: [raw`Parte\s+(?:[IVXLCDM]{2,}|I(?=[.,:\-]|$)|\d+)(?=[\s.,;:)\-]|$)`, { num: "Volume" }, { num: "Libro" }],
    por: [{ num: "Parte" }, { num: "Volume" }, { num: "Livro" }],
    rus: [{ num: "Часть", extras: RUSSIAN_ORDINALS }, { num: "Том" }, { num: "Книга" }],
    pol: [{ num: "Część" }, { num: "Tom" }, raw`Księga\s+\w+\.`],
    nld: [{ num: "Deel" }, { num: "Boek" }],
    tur: [{ num: "Kısım" }, { num: "Cilt" }],
    ron: [{ num: "Partea" }, { num: "Volumul" }],
    ukr: [{ num: "Частина" }, { num: "Том" }],
    ces: [{ num: "Část" }, { num: "Díl" }],
    bul: [{ num: "Част" }, { num: "Том" }],
    srp: [{ num: "Део" }, { num: "Том" }],
    hrv: [{ num: "Dio" }],
    hun: [{ num: "Rész" }, { num: "Kötet" }],
    swe: [{ num: "Del" }, { num: "Bok" }],
    ell: ["Μέρος", "Τόμος", "Βιβλίο"],
    arb: ["الجزء", "المجلد", "الكتاب"],
    pes: ["بخش", "جلد", "کتاب", "دفتر"],
    hin: ["भाग", "खंड"],
    ben: ["পর্ব", "খণ্ড"],
  },
  universalPatterns: [
    raw`^(?:Act|ACT|Stave|STAVE|Prologue|PROLOGUE|Epilogue|EPILOGUE)\s+.+`,
    raw`^(?:CHAPTER|PART|BOOK|VOLUME)\s+[IVXLCDM]+`,
  ],
  tocMarkers: [
    raw`Table\s+of\s+Contents`,
    "Contents",
    raw`Table\s+des\s+matières`,
    raw`(?:Índice|Indice)(?:\s+(?:de|dei|delle|das|dos|general)\b.*)?`,
    "Sumário",
    "Sommario",
    "Inhalt",
    "Inhoud",
    "Innehåll",
    raw`Spis\s+tre[sś]ci`,
    "Tartalom",
    "Оглавление",
    "Содержание",
  ],
  caseInsensitiveLangs: [
    ..."eng fra deu ita por swe ron tur pol ces hrv bos hun vie ind zlm tgl ceb ilo jav sun mad swh hau yor".split(" "),
    ..."ibo som zul kin lin nya run fuv plt azj uzn koi hms hnj qug zyb afr fin est lit lav dan nob isl cat".split(" "),
    ..."glg eus cym gle sqi slv mkd".split(" "),
  ],
};
