const VERTICAL_FORMS = "︐︑︒︓︔︕︖︗︘︙︰︱︲︳︴︵︶︷︸︹︺︻︼︽︾︿﹀﹁﹂﹃﹄﹇﹈";
const HORIZONTAL_FORMS = "，、。：；！？〖〗…‥—–＿＿（）｛｝〔〕【】《》〈〉「」『』［］";

/** Radicals that the platform doesn't know as the same as a character, each above that one. */
const RADICALS = "⺒⺖⺙⺠⻁⻄⻅⻆⻉⻋⻑⻓⻔⻗⻘⻙⻚⻛⻜⻝⻢⻣⻤⻥⻦⻧⻨⻩⻪⻫⻬⻭⻮⻯⻰⻲";
const CHARACTERS = "巳忄攵民虎西见角贝车長长门雨青韦页风飞食马骨鬼鱼鸟卤麦黄黾斉齐歯齿竜龙亀";

const FORMS = new Map(
  [...(VERTICAL_FORMS + RADICALS)].map((form, at) => [form, (HORIZONTAL_FORMS + CHARACTERS).charAt(at)]),
);
const FOLDED = new RegExp(`[${VERTICAL_FORMS}\\u2e80-\\u2fdf\\uf900-\\ufaff]`, "g");
/** Old-style digits and small capitals stand in fonts of their own, at the places of the ordinary ones behind U+F700. */
const EXPERT = /[\uf721-\uf77a\uf7a1-\uf7ff]/g;
/** What TeX draws as quotation marks where a font has none. */
const WIDE_GUILLEMETS = /(?<!\S)[≪≫](?=\S)|(?<=\S)[≪≫](?![\p{L}\p{N}])/gu;

/**
 * Vertical text is set with punctuation of its own, and many programs write a Chinese character as the radical that looks
 * the same, which no dictionary has. Each becomes the ordinary one.
 */
export function foldForms(text: string): string {
  return text
    .replace(FOLDED, (form) => FORMS.get(form) ?? (form === DOOR ? form : form.normalize("NFKC")))
    .replace(EXPERT, (form) => String.fromCharCode(form.charCodeAt(0) & 0xff))
    .replace(WIDE_GUILLEMETS, (form) => (form === "≪" ? "«" : "»"));
}

/** The digits as those of a note, which stand higher. */
export const raised = (digits: string): string => digits.replace(/\d/g, (digit) => "⁰¹²³⁴⁵⁶⁷⁸⁹".charAt(Number(digit)));

const DOOR = "\u2f3e";
const KANA = /[\u3041-\u30fa]/;
const SIMPLIFIED = /[们这说门见长车东马]/;

/** The radical of the door is another character in Japanese and in simplified Chinese. Only a whole text tells. */
export const foldDoors = (text: string): string =>
  text.includes(DOOR) ? text.replaceAll(DOOR, KANA.test(text) ? "戸" : SIMPLIFIED.test(text) ? "户" : "戶") : text;
