/** The palette of generated covers. */
export const COVER_COLORS = {
  red: "#9a5b5b",
  orange: "#a8763c",
  yellow: "#b0913f",
  green: "#4a6b52",
  blue: "#2a4f6b",
  purple: "#7a5a7d",
  brown: "#8a4f42",
  black: "#3a3a38",
  white: "#a5a186",
  grey: "#5e6b7d",
  pink: "#b07a83",
} as const;

type CoverColor = keyof typeof COVER_COLORS;

/** The English word "orange" is missing on purpose: it names a fruit as often. */
const COVER_COLOR_TERMS: Record<CoverColor, string> = {
  red: "red rot rote roten rotes roter rouge rojo roja rosso rossa vermelho vermelha rood красный красная 红 紅 赤 빨간 붉은",
  orange: "orangefarben anaranjado arancione alaranjado oranje оранжевый 橙 주황",
  yellow:
    "yellow gelb gelbe gelben gelbes jaune amarillo amarilla giallo gialla amarelo geel жёлтый желтый 黄 黃 노란 노랑",
  green: "green grün grüne grünen grünes vert verte verde groen зелёный зеленый 绿 綠 緑 초록 푸른",
  blue: "blue blau blaue blauen blaues bleu bleue azul blu azzurro blauw синий голубой 蓝 藍 青い 青色 파란 파랑",
  purple: "purple violett lila violet violeta morado viola roxo paars фиолетовый 紫 보라",
  brown: "brown braun braune braunen braunes marron marrón marrone castanho bruin коричневый 褐 茶色 갈색",
  black:
    "black schwarz schwarze schwarzen schwarzes noir noire negro negra nero nera preto zwart чёрный черный 黑 黒 검은 검정",
  white:
    "white weiß weiss weiße weißen weisse blanc blanche blanco blanca bianco bianca branco wit белый белая 白 흰 하얀",
  grey: "grey gray grau graue grauen graues gris grise grigio grigia cinzento grijs серый 灰 회색",
  pink: "pink rosafarben rosado roze розовый 粉 桃色 분홍",
};

const COLOR_OF_TERM = new Map(
  Object.entries(COVER_COLOR_TERMS).flatMap(([color, terms]) =>
    terms.split(" ").map((term) => [term, color as CoverColor] as const),
  ),
);

/** Whether a word is Chinese, Japanese or Korean: these have no blanks around them that would tell a whole word. */
const isCjk = (term: string) => /[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]/.test(term);
const MATCHER = buildMatcher([...COLOR_OF_TERM.keys()]);

/**
 * Finds colour names, also at the ends of longer words, which the caller has to sort out: looking only where a word
 * begins takes twice as long.
 */
function buildMatcher(terms: string[]): RegExp {
  const wholeWords = terms.filter((term) => !isCjk(term)).join("|");
  return new RegExp(`(?:${wholeWords})(?!\\p{L})|${terms.filter(isCjk).join("|")}`, "gu");
}

/** The palette colour that a text names most often, or null when it names none. */
export function coverColorFromText(text: string): string | null {
  const counts = new Map<CoverColor, number>();
  const lowerCase = text.toLowerCase();
  for (const { 0: term, index } of lowerCase.matchAll(MATCHER)) {
    const color = COLOR_OF_TERM.get(term);
    const isWhole = isCjk(term) || !/\p{L}$/u.test(lowerCase.slice(Math.max(0, index - 2), index));
    if (color && isWhole) counts.set(color, (counts.get(color) ?? 0) + 1);
  }
  const highest = Math.max(...counts.values());
  const winner = (Object.keys(COVER_COLORS) as CoverColor[]).find((color) => counts.get(color) === highest);
  return winner ? COVER_COLORS[winner] : null;
}
