import type { UiLocale } from "#core/base/locale/uiLocales.ts";
import type { PosCategory } from "#core/data/vocabulary/partsOfSpeech.ts";
import type { AnalyzedSentence } from "#core/reader/readerState.ts";
import { DEMO_SENTENCE } from "./demoSentence.ts";

/** The words of the sentence in their order, each with its dictionary form. */
const WORDS = {
  Als: ["als", "conjunction"],
  Gregor: ["Gregor", "noun"],
  Samsa: ["Samsa", "noun"],
  eines: ["ein", "article"],
  Morgens: ["der Morgen", "noun"],
  aus: ["aus", "preposition"],
  unruhigen: ["unruhig", "adjective"],
  Träumen: ["der Traum", "noun"],
  erwachte: ["erwachen", "verb"],
  fand: ["finden", "verb"],
  er: ["er", "pronoun"],
  sich: ["sich", "pronoun"],
  in: ["in", "preposition"],
  seinem: ["sein", "pronoun"],
  Bett: ["das Bett", "noun"],
  zu: ["zu", "preposition"],
  einem: ["ein", "article"],
  ungeheueren: ["ungeheuer", "adjective"],
  Ungeziefer: ["das Ungeziefer", "noun"],
  verwandelt: ["verwandeln", "verb"],
} as const satisfies Record<string, readonly [base: string, pos: PosCategory]>;

type Word = keyof typeof WORDS;

interface Explanation {
  translation: string;
  structure: string;
  meanings: Record<Word, string>;
}

const en: Explanation = {
  translation:
    "When Gregor Samsa woke one morning from troubled dreams, he found himself in his bed, changed into a monstrous vermin.",
  structure:
    "A subordinate clause of time opens with “als” and ends with its verb, “erwachte”. The main clause follows with the verb before the subject (“fand er”) and the reflexive construction “sich … verwandelt finden”.",
  meanings: {
    Als: "when, as",
    Gregor: "a first name",
    Samsa: "a surname",
    eines: "a, one",
    Morgens: "morning",
    aus: "out of, from",
    unruhigen: "restless, troubled",
    Träumen: "dream",
    erwachte: "to wake up",
    fand: "to find",
    er: "he",
    sich: "himself",
    in: "in",
    seinem: "his",
    Bett: "bed",
    zu: "into (a new form)",
    einem: "a, an",
    ungeheueren: "monstrous, enormous",
    Ungeziefer: "vermin",
    verwandelt: "to transform",
  },
};

const zh: Explanation = {
  translation: "一天早上，格雷戈尔·萨姆沙从不安的梦中醒来，发现自己在床上变成了一只可怕的大虫子。",
  structure:
    "「als」引导时间从句，从句的动词「erwachte」放在句末。随后的主句用倒装语序（「fand er」），并带有反身结构「sich … verwandelt finden」。",
  meanings: {
    Als: "当……的时候",
    Gregor: "人名（名字）",
    Samsa: "人名（姓氏）",
    eines: "一个，某个",
    Morgens: "早晨",
    aus: "从……中",
    unruhigen: "不安的",
    Träumen: "梦",
    erwachte: "醒来",
    fand: "发现",
    er: "他",
    sich: "自己",
    in: "在……里",
    seinem: "他的",
    Bett: "床",
    zu: "（变）成",
    einem: "一个",
    ungeheueren: "巨大可怕的",
    Ungeziefer: "害虫",
    verwandelt: "使变成",
  },
};

const zhHK: Explanation = {
  translation: "一天早上，格雷戈爾·薩姆沙從不安的夢中醒來，發現自己在床上變成了一隻可怕的巨蟲。",
  structure:
    "「als」引出時間從句，從句的動詞「erwachte」放在句末。其後的主句用倒裝語序（「fand er」），並帶有反身結構「sich … verwandelt finden」。",
  meanings: {
    Als: "當……的時候",
    Gregor: "人名（名字）",
    Samsa: "人名（姓氏）",
    eines: "一個，某個",
    Morgens: "早上",
    aus: "從……中",
    unruhigen: "不安的",
    Träumen: "夢",
    erwachte: "醒來",
    fand: "發現",
    er: "他",
    sich: "自己",
    in: "在……裡",
    seinem: "他的",
    Bett: "床",
    zu: "（變）成",
    einem: "一個",
    ungeheueren: "巨大可怕的",
    Ungeziefer: "害蟲",
    verwandelt: "使變成",
  },
};

const ja: Explanation = {
  translation:
    "ある朝、グレゴール・ザムザが落ち着かない夢から目を覚ますと、ベッドの中の自分が巨大な毒虫に変わっていることに気づいた。",
  structure:
    "「als」で始まる時の副文があり、その動詞「erwachte」は文末に置かれる。続く主文では動詞が主語の前に出て（「fand er」）、再帰代名詞を使う「sich … verwandelt finden」の形になっている。",
  meanings: {
    Als: "～したとき",
    Gregor: "人名（名）",
    Samsa: "人名（姓）",
    eines: "ある、一つの",
    Morgens: "朝",
    aus: "～の中から",
    unruhigen: "落ち着かない、不安な",
    Träumen: "夢",
    erwachte: "目を覚ます",
    fand: "見つける、気づく",
    er: "彼は",
    sich: "自分を",
    in: "～の中で",
    seinem: "彼の",
    Bett: "ベッド",
    zu: "～に（変わって）",
    einem: "一つの、ある",
    ungeheueren: "途方もなく大きい、恐ろしい",
    Ungeziefer: "害虫",
    verwandelt: "変える、変身させる",
  },
};

const ko: Explanation = {
  translation:
    "어느 날 아침 뒤숭숭한 꿈에서 깨어난 그레고르 잠자는 침대 속에서 자신이 흉측한 벌레로 변해 있는 것을 발견했다.",
  structure:
    "“als”가 이끄는 시간 부사절이 앞에 오고, 그 동사 “erwachte”는 절의 끝에 놓인다. 이어지는 주절에서는 동사가 주어 앞으로 도치되고(“fand er”) 재귀 구문 “sich … verwandelt finden”이 쓰였다.",
  meanings: {
    Als: "~했을 때",
    Gregor: "사람 이름",
    Samsa: "사람의 성",
    eines: "어느, 하나의",
    Morgens: "아침",
    aus: "~에서, ~로부터",
    unruhigen: "불안한, 뒤숭숭한",
    Träumen: "꿈",
    erwachte: "깨어나다",
    fand: "발견하다",
    er: "그는",
    sich: "자신을",
    in: "~ 안에서",
    seinem: "그의",
    Bett: "침대",
    zu: "~(으)로 (변화의 결과)",
    einem: "하나의, 어떤",
    ungeheueren: "엄청난, 흉측한",
    Ungeziefer: "해충",
    verwandelt: "변하게 하다",
  },
};

const de: Explanation = {
  translation: DEMO_SENTENCE.sentence,
  structure:
    "Ein temporaler Nebensatz beginnt mit „als“ und endet mit seinem Verb „erwachte“. Darauf folgt der Hauptsatz mit Inversion („fand er“) und der reflexiven Fügung „sich … verwandelt finden“.",
  meanings: {
    Als: "zu der Zeit, da",
    Gregor: "ein Vorname",
    Samsa: "ein Familienname",
    eines: "irgendein",
    Morgens: "Beginn des Tages",
    aus: "von innen heraus",
    unruhigen: "ohne Ruhe, aufgewühlt",
    Träumen: "was man im Schlaf erlebt",
    erwachte: "aufwachen",
    fand: "vorfinden, entdecken",
    er: "die genannte männliche Person",
    sich: "die eigene Person",
    in: "innerhalb von",
    seinem: "ihm gehörend",
    Bett: "Möbelstück zum Schlafen",
    zu: "nennt, was aus etwas wird",
    einem: "irgendein",
    ungeheueren: "riesig und erschreckend",
    Ungeziefer: "lästige oder schädliche kleine Tiere",
    verwandelt: "zu etwas anderem machen",
  },
};

const fr: Explanation = {
  translation:
    "Un matin, lorsque Gregor Samsa s’éveilla de rêves agités, il se retrouva dans son lit transformé en une monstrueuse vermine.",
  structure:
    "Une subordonnée de temps, introduite par « als », se termine par son verbe, « erwachte ». La principale suit, avec inversion du sujet (« fand er ») et la construction réfléchie « sich … verwandelt finden ».",
  meanings: {
    Als: "lorsque, quand",
    Gregor: "un prénom",
    Samsa: "un nom de famille",
    eines: "un, une",
    Morgens: "le matin",
    aus: "hors de, de",
    unruhigen: "agité, inquiet",
    Träumen: "le rêve",
    erwachte: "s’éveiller",
    fand: "trouver",
    er: "il",
    sich: "se, soi-même",
    in: "dans",
    seinem: "son, sa",
    Bett: "le lit",
    zu: "en (résultat d’un changement)",
    einem: "un, une",
    ungeheueren: "monstrueux, énorme",
    Ungeziefer: "la vermine",
    verwandelt: "transformer",
  },
};

const es: Explanation = {
  translation:
    "Cuando una mañana Gregor Samsa despertó de unos sueños agitados, se encontró en su cama convertido en un bicho monstruoso.",
  structure:
    "Una subordinada temporal, introducida por «als», termina con su verbo, «erwachte». Le sigue la oración principal, con el verbo antes del sujeto («fand er») y la construcción reflexiva «sich … verwandelt finden».",
  meanings: {
    Als: "cuando",
    Gregor: "un nombre de pila",
    Samsa: "un apellido",
    eines: "un, una",
    Morgens: "la mañana",
    aus: "de, desde dentro de",
    unruhigen: "inquieto, agitado",
    Träumen: "el sueño",
    erwachte: "despertar",
    fand: "encontrar",
    er: "él",
    sich: "se, a sí mismo",
    in: "en",
    seinem: "su",
    Bett: "la cama",
    zu: "en (resultado de un cambio)",
    einem: "un, una",
    ungeheueren: "monstruoso, enorme",
    Ungeziefer: "los bichos, las alimañas",
    verwandelt: "transformar, convertir",
  },
};

const pt: Explanation = {
  translation:
    "Quando Gregor Samsa acordou, certa manhã, de sonhos agitados, viu-se em sua cama transformado em um bicho monstruoso.",
  structure:
    "Uma oração subordinada temporal, introduzida por “als”, termina com seu verbo, “erwachte”. Segue-se a oração principal, com o verbo antes do sujeito (“fand er”) e a construção reflexiva “sich … verwandelt finden”.",
  meanings: {
    Als: "quando",
    Gregor: "um prenome",
    Samsa: "um sobrenome",
    eines: "um, uma",
    Morgens: "a manhã",
    aus: "de, de dentro de",
    unruhigen: "inquieto, agitado",
    Träumen: "o sonho",
    erwachte: "acordar, despertar",
    fand: "encontrar",
    er: "ele",
    sich: "se, a si mesmo",
    in: "em",
    seinem: "seu, sua",
    Bett: "a cama",
    zu: "em (resultado de uma mudança)",
    einem: "um, uma",
    ungeheueren: "monstruoso, enorme",
    Ungeziefer: "os bichos nocivos, as pragas",
    verwandelt: "transformar",
  },
};

const nl: Explanation = {
  translation:
    "Toen Gregor Samsa op een ochtend uit onrustige dromen ontwaakte, merkte hij dat hij in zijn bed in een monsterlijk insect was veranderd.",
  structure:
    "Een bijzin van tijd begint met “als” en eindigt met het werkwoord “erwachte”. Daarna volgt de hoofdzin met inversie (“fand er”) en de wederkerende constructie “sich … verwandelt finden”.",
  meanings: {
    Als: "toen",
    Gregor: "een voornaam",
    Samsa: "een achternaam",
    eines: "een",
    Morgens: "de ochtend",
    aus: "uit",
    unruhigen: "onrustig",
    Träumen: "de droom",
    erwachte: "ontwaken, wakker worden",
    fand: "vinden",
    er: "hij",
    sich: "zich, zichzelf",
    in: "in",
    seinem: "zijn",
    Bett: "het bed",
    zu: "in, tot (resultaat van een verandering)",
    einem: "een",
    ungeheueren: "monsterlijk, reusachtig",
    Ungeziefer: "het ongedierte",
    verwandelt: "veranderen",
  },
};

const it: Explanation = {
  translation:
    "Quando una mattina Gregor Samsa si svegliò da sogni agitati, si ritrovò nel suo letto trasformato in un insetto mostruoso.",
  structure:
    "Una subordinata temporale, introdotta da «als», si chiude con il verbo «erwachte». Segue la principale, con il verbo prima del soggetto («fand er») e la costruzione riflessiva «sich … verwandelt finden».",
  meanings: {
    Als: "quando",
    Gregor: "un nome di persona",
    Samsa: "un cognome",
    eines: "un, una",
    Morgens: "la mattina",
    aus: "da, fuori da",
    unruhigen: "inquieto, agitato",
    Träumen: "il sogno",
    erwachte: "svegliarsi",
    fand: "trovare",
    er: "egli, lui",
    sich: "si, sé stesso",
    in: "in",
    seinem: "suo",
    Bett: "il letto",
    zu: "in (risultato di un cambiamento)",
    einem: "un, una",
    ungeheueren: "mostruoso, enorme",
    Ungeziefer: "gli insetti nocivi, i parassiti",
    verwandelt: "trasformare",
  },
};

const ru: Explanation = {
  translation:
    "Когда Грегор Замза однажды утром очнулся от тревожных снов, он обнаружил, что превратился в своей постели в чудовищное насекомое.",
  structure:
    "Придаточное времени начинается с союза «als» и заканчивается глаголом «erwachte». За ним следует главное предложение с обратным порядком слов («fand er») и возвратным оборотом «sich … verwandelt finden».",
  meanings: {
    Als: "когда",
    Gregor: "имя",
    Samsa: "фамилия",
    eines: "один, некий (неопределённый артикль)",
    Morgens: "утро",
    aus: "из, от",
    unruhigen: "беспокойный, тревожный",
    Träumen: "сон, сновидение",
    erwachte: "просыпаться, очнуться",
    fand: "находить, обнаруживать",
    er: "он",
    sich: "себя",
    in: "в",
    seinem: "его, свой",
    Bett: "кровать, постель",
    zu: "в (результат превращения)",
    einem: "один, некий (неопределённый артикль)",
    ungeheueren: "чудовищный, огромный",
    Ungeziefer: "вредные насекомые, паразиты",
    verwandelt: "превращать",
  },
};

export const DEMO_ANALYSIS: typeof DEMO_SENTENCE & { byTarget: Record<UiLocale, AnalyzedSentence[]> } = {
  ...DEMO_SENTENCE,
  byTarget: {
    en: [analyzed(en)],
    zh: [analyzed(zh)],
    "zh-HK": [analyzed(zhHK)],
    ja: [analyzed(ja)],
    ko: [analyzed(ko)],
    de: [analyzed(de)],
    fr: [analyzed(fr)],
    es: [analyzed(es)],
    pt: [analyzed(pt)],
    nl: [analyzed(nl)],
    it: [analyzed(it)],
    ru: [analyzed(ru)],
  },
};

function analyzed({ translation, structure, meanings }: Explanation): AnalyzedSentence {
  const words = (Object.keys(WORDS) as Word[]).map((word) => {
    const [base, pos] = WORDS[word];
    return { word, base, pos, posCategory: pos, meaning: meanings[word] };
  });
  return { originalText: DEMO_SENTENCE.sentence, translation, structure, words };
}
