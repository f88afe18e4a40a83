import type { UiLocale } from "#core/base/locale/uiLocales.ts";

export const POS_CATEGORIES = [
  "noun",
  "verb",
  "adjective",
  "adverb",
  "preposition",
  "conjunction",
  "article",
  "pronoun",
  "particle",
  "other",
] as const;

export type PosCategory = (typeof POS_CATEGORIES)[number];

/** What models, dictionaries and older entries call the categories, apart from their labels. */
const POS_ALIASES: Record<PosCategory, readonly string[]> = {
  noun: ["n", "propn", "substantiv", "substantif", "nombre", "nome"],
  verb: ["v", "aux", "auxiliary", "modal"],
  adjective: ["numeral", "num"],
  adverb: [],
  preposition: ["adp", "adposition", "contraction", "前置詞", "전치사"],
  conjunction: ["sconj", "cconj"],
  article: ["det", "determiner"],
  pronoun: [],
  particle: ["interjection", "intj"],
  other: ["punct", "punctuation"],
};

/** The style variable of each category's colour. Function words have the colour of the text. */
export const POS_COLORS: Record<PosCategory, string> = {
  noun: "--color-pos-noun",
  verb: "--color-pos-verb",
  adjective: "--color-pos-adjective",
  adverb: "--color-pos-adverb",
  preposition: "--color-pos-preposition",
  conjunction: "--ink-token",
  article: "--ink-token",
  pronoun: "--ink-token",
  particle: "--ink-token",
  other: "--ink-token",
};

export interface PosLabel {
  label: string;
  abbreviation: string;
}

/** Label and abbreviation per category, in the order of `POS_CATEGORIES`. */
const POS_LABELS_BY_LANG: Readonly<Record<Lowercase<UiLocale>, readonly string[]>> = {
  en: [
    "noun / N.",
    "verb / V.",
    "adjective / Adj.",
    "adverb / Adv.",
    "preposition / Prep.",
    "conjunction / Conj.",
    "article / Art.",
    "pronoun / Pron.",
    "particle / Part.",
    "other / —",
  ],
  de: [
    "Nomen / N.",
    "Verb / V.",
    "Adjektiv / Adj.",
    "Adverb / Adv.",
    "Präposition / Präp.",
    "Konjunktion / Konj.",
    "Artikel / Art.",
    "Pronomen / Pron.",
    "Partikel / Part.",
    "Sonstige / —",
  ],
  fr: [
    "nom / n.",
    "verbe / v.",
    "adjectif / adj.",
    "adverbe / adv.",
    "préposition / prép.",
    "conjonction / conj.",
    "article / art.",
    "pronom / pron.",
    "particule / part.",
    "autre / —",
  ],
  es: [
    "sustantivo / sust.",
    "verbo / v.",
    "adjetivo / adj.",
    "adverbio / adv.",
    "preposición / prep.",
    "conjunción / conj.",
    "artículo / art.",
    "pronombre / pron.",
    "partícula / part.",
    "otro / —",
  ],
  it: [
    "sostantivo / sost.",
    "verbo / v.",
    "aggettivo / agg.",
    "avverbio / avv.",
    "preposizione / prep.",
    "congiunzione / cong.",
    "articolo / art.",
    "pronome / pron.",
    "particella / part.",
    "altro / —",
  ],
  pt: [
    "substantivo / subst.",
    "verbo / v.",
    "adjetivo / adj.",
    "advérbio / adv.",
    "preposição / prep.",
    "conjunção / conj.",
    "artigo / art.",
    "pronome / pron.",
    "partícula / part.",
    "outro / —",
  ],
  nl: [
    "zelfstandig naamwoord / zn.",
    "werkwoord / ww.",
    "bijvoeglijk naamwoord / bn.",
    "bijwoord / bw.",
    "voorzetsel / vz.",
    "voegwoord / vw.",
    "lidwoord / lw.",
    "voornaamwoord / vnw.",
    "partikel / part.",
    "overig / —",
  ],
  ru: [
    "существительное / сущ.",
    "глагол / гл.",
    "прилагательное / прил.",
    "наречие / нар.",
    "предлог / предл.",
    "союз / союз",
    "артикль / арт.",
    "местоимение / мест.",
    "частица / част.",
    "другое / —",
  ],
  ja: [
    "名詞 / 名",
    "動詞 / 動",
    "形容詞 / 形",
    "副詞 / 副",
    "助詞 / 助",
    "接続詞 / 接",
    "冠詞 / 冠",
    "代名詞 / 代",
    "助詞 / 助",
    "その他 / 他",
  ],
  ko: [
    "명사 / 명",
    "동사 / 동",
    "형용사 / 형",
    "부사 / 부",
    "조사 / 조",
    "접속사 / 접",
    "관사 / 관",
    "대명사 / 대",
    "조사 / 조",
    "기타 / 타",
  ],
  zh: [
    "名词 / N.",
    "动词 / V.",
    "形容词 / Adj.",
    "副词 / Adv.",
    "介词 / Prep.",
    "连词 / Conj.",
    "冠词 / Art.",
    "代词 / Pron.",
    "助词 / Part.",
    "其他 / —",
  ],
  "zh-hk": [
    "名詞 / N.",
    "動詞 / V.",
    "形容詞 / Adj.",
    "副詞 / Adv.",
    "介詞 / Prep.",
    "連詞 / Conj.",
    "冠詞 / Art.",
    "代詞 / Pron.",
    "助詞 / Part.",
    "其他 / —",
  ],
};

/** The category by each of its names in all languages: models may use any of them, or abbreviate it. */
const categoryByName = new Map(
  POS_CATEGORIES.flatMap((category, at) => {
    const labels = Object.values(POS_LABELS_BY_LANG).flatMap((ofLanguage) => ofLanguage[at]?.split(" / ") ?? []);
    return [...labels, ...POS_ALIASES[category]].map(
      (name) => [name.toLowerCase().replace(/\.$/, ""), category] as const,
    );
  }),
);

/**
 * Names that a longer one may end in, as in "Modalverb" and "定冠词". The longest come first, or adverbs would be taken
 * for verbs.
 */
const nameEndings = [...categoryByName.keys()]
  .filter((name) => name.length > 3 || /[^\p{Script=Latin}]{2}/u.test(name))
  .toSorted((a, b) => b.length - a.length);

/** The category that a tag means. "Noun (feminine)" and "nom féminin" are nouns, and a "modal particle" is no verb. */
export function normalizePos(tag: string | null | undefined): PosCategory {
  const name = (tag ?? "").trim().toLowerCase();
  const [beginning = ""] = name.split(/\s*[(,;:+/（]/, 1);
  const known =
    [name, beginning, ...name.split(/\P{L}+/u).reverse()].find((part) => categoryByName.has(part)) ??
    nameEndings.find((ending) => beginning.endsWith(ending));
  return categoryByName.get(known ?? "") ?? "other";
}

/**
 * The name of a category in a language, or in English where that has no names of its own. Unknown categories are
 * "other".
 */
export function posLabel(category: string, language: string): PosLabel {
  const labels = POS_LABELS_BY_LANG[language.toLowerCase() as Lowercase<UiLocale>] ?? POS_LABELS_BY_LANG.en;
  const position = POS_CATEGORIES.indexOf(category as PosCategory);
  const [label = "", abbreviation = ""] = labels?.at(position)?.split(" / ") ?? [];
  return { label, abbreviation };
}

const BADGE_CHARS = 4;

/** The category beside a word: its label if that is short enough, else its abbreviation; empty where it has none. */
export function posBadge({ label, abbreviation }: PosLabel): string {
  const short = label.length <= BADGE_CHARS ? label : abbreviation.replace(/\.$|^—$/, "");
  return short.toUpperCase();
}
