/** Script subsets a font can cover, under the names that the fonts themselves are listed by. */
export type ScriptSubset =
  | "latin"
  | "chinese-simplified"
  | "chinese-traditional"
  | "japanese"
  | "korean"
  | "devanagari"
  | "arabic"
  | "cyrillic"
  | "vietnamese"
  | "greek"
  | "ethiopic"
  | "bengali"
  | "gurmukhi"
  | "gujarati"
  | "tamil"
  | "telugu"
  | "kannada"
  | "malayalam"
  | "sinhala"
  | "thai"
  | "myanmar";

/**
 * One language of the reading settings, with its codes, its name and the scripts it needs. The
 * list is much wider than BOOK_LANGUAGES: each code there is also an id here, but an entry here
 * does not make its language one that books can be in. Swedish, for instance, has an entry, yet
 * bookLanguageOf turns "swe" into "en". Adding a book language therefore also takes a row in
 * BOOK_LANGUAGES and one in ISO3_TO_APP_LANGUAGE. A language in a new script needs its name added
 * to ScriptSubset first, or the entry does not compile.
 */
export interface LanguageEntry {
  /**
   * Unique in the list, and the field to tell entries apart by. It comes in three forms: two
   * letters, as in "de"; three letters, in which case it equals iso6393, as in "ceb"; and once
   * with a region, "zh-HK". Code that compares it with a book's language must not count on two
   * letters, nor cut it down to them: "zh-HK" would become "zh", which is another entry with its
   * subsets in the opposite order. The type is a plain string, so the compiler catches neither a
   * duplicate nor a misspelt id.
   */
  id: string;
  /**
   * The three-letter code in the same standard that detectIso3 answers in, so "deu" stands here
   * and not the "ger" that some files declare. It is not unique: "zh" and "cmn" both carry "cmn",
   * and a search from the top meets "zh" first, so moving those entries changes what such a search
   * finds. "zh-HK" has "yue" and is not found under "cmn". The "zho" that ISO3_TO_APP_LANGUAGE
   * also accepts occurs in no entry. As with the id, the compiler checks nothing here beyond its
   * being a string.
   */
  iso6393: string;
  /** The name shown in lists: mostly the language's own. */
  displayName: string;
  /** What a font must cover to set the language. */
  subset: ScriptSubset[];
  /**
   * A sentence in the language itself, to judge a font, size, colour and leading by. Only the
   * first ten entries have one, so code that reads it must be ready for undefined, even for
   * languages that books can be in, such as Italian and Russian. The list's fallbackPreviewText is
   * there beside the entries for that case. It is English, so for a language like Thai or Greek it
   * shows Latin letters and not those of the language's own script. The English entry repeats the
   * same sentence as a separate string; changing one leaves the other as it was.
   */
  previewText?: string;
}

/** The languages that the reading settings know. */
export const languageConfig: { fallbackPreviewText: string; entries: LanguageEntry[] } = {
  fallbackPreviewText:
    "It was the best of times, it was the worst of times — a sentence to test how letters breathe at this size, this color, this leading.",
  entries: [
    {
      id: "en",
      iso6393: "eng",
      displayName: "English",
      subset: ["latin"],
      previewText:
        "It was the best of times, it was the worst of times — a sentence to test how letters breathe at this size, this color, this leading.",
    },
    {
      id: "zh",
      iso6393: "cmn",
      displayName: "简体中文",
      subset: ["chinese-simplified", "chinese-traditional"],
      previewText: "那是最好的时代，也是最坏的时代——用这一句看看，文字在这个大小、这种颜色、这样的行距里如何呼吸。",
    },
    {
      id: "zh-HK",
      iso6393: "yue",
      displayName: "繁體中文",
      subset: ["chinese-traditional", "chinese-simplified"],
      previewText: "那是最好的時代，也是最壞的時代——用這一句看看，文字在這個大小、這種顏色、這樣的行距裡如何呼吸。",
    },
    {
      id: "ja",
      iso6393: "jpn",
      displayName: "日本語",
      subset: ["japanese"],
      previewText:
        "いろはにほへと ちりぬるを わかよたれそ つねならむ — このサイズ、この色、この行間で文字がどう呼吸するかを見る一文です。",
    },
    {
      id: "ko",
      iso6393: "kor",
      displayName: "한국어",
      subset: ["korean"],
      previewText: "다람쥐 헌 쳇바퀴에 타고파 — 이 크기, 이 색, 이 행간에서 글자가 어떻게 호흡하는지 보는 문장입니다.",
    },
    {
      id: "de",
      iso6393: "deu",
      displayName: "Deutsch",
      subset: ["latin"],
      previewText:
        "Es war die beste aller Zeiten, es war die schlimmste aller Zeiten — ein Satz, der zeigt, wie Buchstaben in dieser Größe, dieser Farbe und diesem Zeilenabstand atmen.",
    },
    {
      id: "fr",
      iso6393: "fra",
      displayName: "Français",
      subset: ["latin"],
      previewText:
        "C'était le meilleur des temps, c'était le pire des temps — une phrase pour voir comment les lettres respirent à cette taille, dans cette couleur, avec cet interligne.",
    },
    {
      id: "es",
      iso6393: "spa",
      displayName: "Español",
      subset: ["latin"],
      previewText:
        "Era el mejor de los tiempos, era el peor de los tiempos — una frase para ver cómo respiran las letras con este tamaño, este color y este interlineado.",
    },
    {
      id: "pt",
      iso6393: "por",
      displayName: "Português",
      subset: ["latin"],
      previewText:
        "Era o melhor dos tempos, era o pior dos tempos — uma frase para ver como as letras respiram neste tamanho, nesta cor e com este espaçamento.",
    },
    {
      id: "nl",
      iso6393: "nld",
      displayName: "Nederlands",
      subset: ["latin"],
      previewText:
        "Het was de beste van alle tijden, het was de slechtste van alle tijden — een zin om te zien hoe letters ademen in deze grootte, deze kleur en met deze regelafstand.",
    },
    { id: "ig", iso6393: "ibo", displayName: "Asụsụ Igbo", subset: ["latin"] },
    { id: "id", iso6393: "ind", displayName: "Bahasa Indonesia", subset: ["latin"] },
    { id: "jv", iso6393: "jav", displayName: "basa Jawa", subset: ["latin"] },
    { id: "su", iso6393: "sun", displayName: "Basa Sunda", subset: ["latin"] },
    { id: "bho", iso6393: "bho", displayName: "Bhojpuri", subset: ["devanagari"] },
    { id: "bs", iso6393: "bos", displayName: "bosanski jezik", subset: ["latin"] },
    { id: "ceb", iso6393: "ceb", displayName: "Cebuano", subset: ["latin"] },
    { id: "ckb", iso6393: "ckb", displayName: "Central Kurdish", subset: ["arabic"] },
    { id: "cs", iso6393: "ces", displayName: "Čeština", subset: ["latin"] },
    { id: "ny", iso6393: "nya", displayName: "chiCheŵa", subset: ["latin"] },
    { id: "qug", iso6393: "qug", displayName: "Chimborazo Highland Quichua", subset: ["latin"] },
    { id: "hnj", iso6393: "hnj", displayName: "Hmong Njua", subset: ["latin"] },
    { id: "hr", iso6393: "hrv", displayName: "Hrvatski", subset: ["latin"] },
    { id: "rw", iso6393: "kin", displayName: "Ikinyarwanda", subset: ["latin"] },
    { id: "rn", iso6393: "run", displayName: "Ikirundi", subset: ["latin"] },
    { id: "ilo", iso6393: "ilo", displayName: "Iloko", subset: ["latin"] },
    { id: "pes", iso6393: "pes", displayName: "Iranian Persian", subset: ["arabic"] },
    { id: "zu", iso6393: "zul", displayName: "isiZulu", subset: ["latin"] },
    { id: "it", iso6393: "ita", displayName: "Italiano", subset: ["latin"] },
    { id: "koi", iso6393: "koi", displayName: "Komi-Permyak", subset: ["cyrillic"] },
    { id: "ln", iso6393: "lin", displayName: "Lingála", subset: ["latin"] },
    { id: "mad", iso6393: "mad", displayName: "Madurese", subset: ["latin"] },
    { id: "mag", iso6393: "mag", displayName: "Magahi", subset: ["devanagari"] },
    { id: "hu", iso6393: "hun", displayName: "magyar", subset: ["latin"] },
    { id: "mai", iso6393: "mai", displayName: "Maithili", subset: ["devanagari"] },
    { id: "zlm", iso6393: "zlm", displayName: "Malay (individual language)", subset: ["latin"] },
    { id: "cmn", iso6393: "cmn", displayName: "Mandarin Chinese", subset: ["chinese-simplified"] },
    { id: "npi", iso6393: "npi", displayName: "Nepali (individual language)", subset: ["devanagari"] },
    { id: "fuv", iso6393: "fuv", displayName: "Nigerian Fulfulde", subset: ["latin"] },
    { id: "azj", iso6393: "azj", displayName: "North Azerbaijani", subset: ["latin"] },
    { id: "pbu", iso6393: "pbu", displayName: "Northern Pashto", subset: ["arabic"] },
    { id: "uzn", iso6393: "uzn", displayName: "Northern Uzbek", subset: ["latin"] },
    { id: "plt", iso6393: "plt", displayName: "Plateau Malagasy", subset: ["latin"] },
    { id: "pl", iso6393: "pol", displayName: "Polski", subset: ["latin"] },
    { id: "ro", iso6393: "ron", displayName: "Română", subset: ["latin"] },
    { id: "skr", iso6393: "skr", displayName: "Saraiki", subset: ["arabic"] },
    { id: "so", iso6393: "som", displayName: "Soomaaliga", subset: ["latin"] },
    { id: "hms", iso6393: "hms", displayName: "Southern Qiandong Miao", subset: ["latin"] },
    { id: "arb", iso6393: "arb", displayName: "Standard Arabic", subset: ["arabic"] },
    { id: "sv", iso6393: "swe", displayName: "Svenska", subset: ["latin"] },
    { id: "swh", iso6393: "swh", displayName: "Swahili (individual language)", subset: ["latin"] },
    { id: "vi", iso6393: "vie", displayName: "Tiếng Việt", subset: ["vietnamese"] },
    { id: "tr", iso6393: "tur", displayName: "Türkçe", subset: ["latin"] },
    { id: "tl", iso6393: "tgl", displayName: "Wikang Tagalog", subset: ["latin"] },
    { id: "zyb", iso6393: "zyb", displayName: "Yongbei Zhuang", subset: ["latin"] },
    { id: "yo", iso6393: "yor", displayName: "Yorùbá", subset: ["latin"] },
    { id: "el", iso6393: "ell", displayName: "Ελληνικά", subset: ["greek"] },
    { id: "be", iso6393: "bel", displayName: "беларуская мова", subset: ["cyrillic"] },
    { id: "bg", iso6393: "bul", displayName: "български език", subset: ["cyrillic"] },
    { id: "kk", iso6393: "kaz", displayName: "қазақ тілі", subset: ["cyrillic"] },
    { id: "ru", iso6393: "rus", displayName: "Русский", subset: ["cyrillic"] },
    { id: "sr", iso6393: "srp", displayName: "српски језик", subset: ["latin"] },
    { id: "uk", iso6393: "ukr", displayName: "Українська", subset: ["cyrillic"] },
    { id: "ur", iso6393: "urd", displayName: "اردو", subset: ["arabic"] },
    { id: "ha", iso6393: "hau", displayName: "هَوُسَ", subset: ["latin"] },
    { id: "am", iso6393: "amh", displayName: "አማርኛ", subset: ["ethiopic"] },
    { id: "mr", iso6393: "mar", displayName: "मराठी", subset: ["devanagari"] },
    { id: "hi", iso6393: "hin", displayName: "हिन्दी", subset: ["devanagari"] },
    { id: "bn", iso6393: "ben", displayName: "বাংলা", subset: ["bengali"] },
    { id: "pa", iso6393: "pan", displayName: "ਪੰਜਾਬੀ", subset: ["gurmukhi"] },
    { id: "gu", iso6393: "guj", displayName: "ગુજરાતી", subset: ["gujarati"] },
    { id: "ta", iso6393: "tam", displayName: "தமிழ்", subset: ["tamil"] },
    { id: "te", iso6393: "tel", displayName: "తెలుగు", subset: ["telugu"] },
    { id: "kn", iso6393: "kan", displayName: "ಕನ್ನಡ", subset: ["kannada"] },
    { id: "ml", iso6393: "mal", displayName: "മലയാളം", subset: ["malayalam"] },
    { id: "si", iso6393: "sin", displayName: "සිංහල", subset: ["sinhala"] },
    { id: "th", iso6393: "tha", displayName: "ไทย", subset: ["thai"] },
    { id: "my", iso6393: "mya", displayName: "ဗမာစာ", subset: ["myanmar"] },
  ],
};
