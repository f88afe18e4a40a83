export type Gender = "masculine" | "feminine" | "neuter" | "unknown";

/** The genders that are meant where dictionaries and models name an article. */
const ARTICLE_GENDERS: Readonly<Record<string, Gender>> = {
  der: "masculine",
  die: "feminine",
  das: "neuter",
  le: "masculine",
  la: "feminine",
  el: "masculine",
  il: "masculine",
  lo: "masculine",
  o: "masculine",
  a: "feminine",
  het: "neuter",
  m: "masculine",
  f: "feminine",
  n: "neuter",
};

/** How the words for genders begin, in any of the languages: "femenino", "vrouwelijk". */
const GENDER_NAMES: readonly [beginning: RegExp, gender: Gender][] = [
  [/^(mas|m[aä]nn)/, "masculine"],
  [/^(f[eé]m|weib|vrouw)/, "feminine"],
  [/^(neut|säch|onz)/, "neuter"],
];

interface Articles {
  /** All that may stand before a noun in an answer. */
  known: readonly string[];
  /** The article that a dictionary puts before a noun of each gender. */
  definite?: Partial<Record<Gender, string>>;
}

const ARTICLES: Readonly<Record<string, Articles>> = {
  de: {
    known: ["der", "die", "das", "ein", "eine"],
    definite: { masculine: "der", feminine: "die", neuter: "das" },
  },
  en: { known: ["the", "a", "an"] },
  fr: { known: ["le", "la", "l'", "les", "un", "une"], definite: { masculine: "le", feminine: "la" } },
  es: { known: ["el", "la", "los", "las", "un", "una"], definite: { masculine: "el", feminine: "la" } },
  it: {
    known: ["il", "lo", "la", "l'", "i", "gli", "le", "un", "uno", "una", "un'"],
    definite: { masculine: "il", feminine: "la" },
  },
  pt: { known: ["o", "a", "os", "as", "um", "uma"], definite: { masculine: "o", feminine: "a" } },
  nl: { known: ["de", "het", "een", "'t"], definite: { masculine: "de", feminine: "de", neuter: "het" } },
};

/** How the French words begin that keep their article whole: "le haricot", "la honte", "le onze". */
const SPOKEN_H =
  /h(?:a(?!bi[lt]|gio|l(?:ein|luc|t[èe]r|og)|meç|rmon)|â|e(?:aume|nn[ié]|r(?:ch|n|s)|urt)|é(?:raut|riss|ron|ros$)|ère$|êtr|i(?:bou|deu|érarch|ppie|ss)|o(?:b|ch|ck|ll|mard|ng|nt|quet|rde|rion|rs|tt|u)|u(?:b|ch|é|g|it(?!r)|l|n|pp|r|ss|tt))|on(?:ze|zi)|oui(?:$|st)|uhlan/;

/** Some nouns want another article than their gender has: "l'eau", "lo zio", "el agua". */
const BEFORE_SOUNDS: Readonly<Record<string, readonly [article: RegExp, noun: RegExp, instead: string][]>> = {
  fr: [[/^l[ea]$/, new RegExp(`^(?!${SPOKEN_H.source})[aàâeéèêiîoôuûœæh]`), "l'"]],
  it: [
    [/^(il|lo|la)$/, /^(h|[aàeèéoòuù]|i(?![aeou]))/, "l'"],
    [/^il$/, /^(s[^aeiouàèéìòù]|[ixyz]|gn|p[ns])/, "lo"],
  ],
  es: [[/^la$/, /^h?(á|a[iu]?[^aeiouáéíóúü]*[iuü]?[aeo][ns]?$)/, "el"]],
};

export function genderOfArticle(article: string): Gender {
  const mark = markOf(article).replace(/\.$/, "");
  return ARTICLE_GENDERS[mark] ?? GENDER_NAMES.find(([beginning]) => beginning.test(mark))?.[1] ?? "unknown";
}

/** The article that a dictionary gives a noun; empty where its gender isn't known. */
export function articleOf(noun: string, gender: string | null | undefined, language: string): string {
  const { known = [], definite } = ARTICLES[language] ?? {};
  const mark = markOf(gender ?? "");
  const article = known.includes(mark) ? mark : (definite?.[genderOfArticle(mark)] ?? "");
  const sound = BEFORE_SOUNDS[language]?.find(([usual, before]) => usual.test(article) && before.test(plain(noun)));
  return sound ? sound[2] : article;
}

/** "der Tisch", "l'eau". */
export function withArticle(article: string, noun: string): string {
  return article.endsWith("'") ? article + noun : `${article} ${noun}`;
}

/** "das Haus" is "Haus", and what once came out as "l' le eau" is "eau". */
export function withoutArticles(noun: string, language: string): string {
  return withoutLeading(noun, ARTICLES[language]?.known ?? []);
}

/** Takes off this article only: "die Tisch" is no way to say "der Tisch". */
export function stripLeadingArticle(noun: string, article: string | null | undefined): string {
  return withoutLeading(noun, article?.trim() ? [plain(article)] : []);
}

function withoutLeading(text: string, articles: readonly string[]): string {
  const noun = text.trim();
  const article = articles.find((known) => plain(noun).startsWith(known.endsWith("'") ? known : `${known} `));
  const rest = article && noun.slice(article.length).trim();
  return rest ? withoutLeading(rest, articles) : noun;
}

/** The first word of a gender, such as "der" of "der (maskulin)". */
function markOf(gender: string): string {
  return plain(gender).split(/[\s(,]/, 1)[0] ?? "";
}

function plain(text: string): string {
  return text.trim().toLowerCase().replaceAll("’", "'");
}
