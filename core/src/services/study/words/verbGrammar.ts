/** The rows of a verb's table: models are asked for the forms in this order. */
const VERB_PERSONS_BY_LANG: Readonly<Record<string, readonly string[]>> = {
  de: ["ich", "du", "er/sie/es", "wir", "ihr", "sie/Sie"],
  en: ["I", "you", "he/she/it", "we", "you (pl.)", "they"],
  fr: ["je", "tu", "il/elle", "nous", "vous", "ils/elles"],
  es: ["yo", "tú", "él/ella", "nosotros", "vosotros", "ellos/ellas"],
  it: ["io", "tu", "lui/lei", "noi", "voi", "loro"],
  pt: ["eu", "tu", "ele/ela", "nós", "vós", "eles/elas"],
  nl: ["ik", "jij", "hij/zij", "wij", "jullie", "zij"],
};

interface CompoundPast {
  label: string;
  /** The form in the words of the prompt. */
  form: string;
}

const COMPOUND_PAST: Readonly<Record<string, CompoundPast>> = {
  de: { label: "Perfekt", form: "hat/ist + Partizip II" },
  fr: { label: "Passé composé", form: "passé composé form" },
  es: { label: "Pretérito perfecto", form: "ha + participio" },
  it: { label: "Passato prossimo", form: "ha/è + participio passato" },
  pt: { label: "Particípio", form: "particípio passado" },
  nl: { label: "Perfectum", form: "heeft/is + voltooid deelwoord" },
};

export function verbPersons(language: string): readonly string[] {
  return VERB_PERSONS_BY_LANG[language] ?? VERB_PERSONS_BY_LANG.en!;
}

/** The compound past of a language; undefined where there is none worth learning by itself. */
export function compoundPast(language: string): CompoundPast | undefined {
  return COMPOUND_PAST[language];
}
