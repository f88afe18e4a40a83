import { jsonrepair } from "jsonrepair";

/** Mending a long text of quotation marks takes minutes, and no model says as much as this. */
const REPAIR_MAX_CHARS = 60_000;

const NAME = String.raw`"[^"]+"\s*:`;
/** A field's text up to its closing quotation mark: the one before the next field or a closing bracket. */
const TEXT = String.raw`((?:\\.|(?![,{]\s*${NAME})[^\\])*?)"(?=\s*(?:,\s*)?(?:${NAME}|[}\]]|//))`;
/**
 * A field's text whose closing quotation mark is missing, or belongs to the text. A bracket may belong to it as well:
 * "here[1]".
 */
const OPEN_TEXT = String.raw`([^"]*[^"\s,{}[\]])(?=\s*(?:,\s*${NAME}|[}\]]\s*(?:,\s*["{]|[}\]\n]|$)))`;
const TEXT_FIELD = new RegExp(String.raw`(?<=[{,]\s*)(${NAME}\s*")(?:${TEXT}|${OPEN_TEXT})`, "gs");

/**
 * The JSON of an answer that may talk before and after it, also with brackets, may be cut off or loosely written, and may
 * say the same twice.
 */
export function cleanLLMJson(text: string): string {
  if (!text) return text;
  const asWritten = bracketedParts(text);
  const parts = asWritten.every(isJson) ? asWritten : bracketedParts(withEscapedQuotes(text));
  const [sound, ...more] = new Set(parts.filter(isJson));
  if (sound) return more.length > 0 ? `[${[sound, ...more].join()}]` : sound;
  const [longest = text] = parts.toSorted((a, b) => b.length - a.length);
  if (longest.length > REPAIR_MAX_CHARS) throw new SyntaxError("too long to be mended");
  return jsonrepair(longest);
}

/** Whether the JSON of an answer comes to its end. */
export function holdsWholeJson(text: string): boolean {
  const last = bracketedParts(withEscapedQuotes(text)).at(-1) ?? "";
  return lengthOfValue(last) > 0;
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

/** The parts of the text that stand in brackets. The last one may be cut off. */
function bracketedParts(text: string): string[] {
  const parts: string[] = [];
  let rest = fromBracket(text);
  while (rest) {
    const length = lengthOfValue(rest);
    parts.push(length ? rest.slice(0, length) : withoutCutEnd(rest));
    rest = length ? fromBracket(rest.slice(length)) : "";
  }
  return parts;
}

function fromBracket(text: string): string {
  return /[{[].*/s.exec(text)?.[0] ?? "";
}

/** The length up to the bracket that closes the first one; 0 where none does. */
function lengthOfValue(json: string): number {
  let depth = 0;
  for (const { 0: mark, index } of json.matchAll(/"(?:[^"\\]|\\.)*"|[{}[\]]/gs)) {
    if (mark === "{" || mark === "[") depth += 1;
    else if (mark === "}" || mark === "]") depth -= 1;
    if (depth === 0) return index + 1;
  }
  return 0;
}

/** Leaves out the piece at the end that was cut off: half a word would pass for a whole one. */
function withoutCutEnd(json: string): string {
  const end = json.lastIndexOf(json.startsWith("{") ? "}" : "]");
  if (end > 0) return json.slice(0, end + 1);
  const cut = json.replace(/"(?:[^"\\]|\\.)*"/gs, (text) => " ".repeat(text.length)).indexOf('"');
  return cut < 0 ? json : json.slice(0, cut);
}

/** Escapes quotation marks within texts, which models often forget: {"text": "She said: "No!"", "name": "“No!”}. */
function withEscapedQuotes(json: string): string {
  return json.replace(
    TEXT_FIELD,
    (_, name: string, text = "", openText = "") => `${name}${(text + openText).replace(/\\?"/g, '\\"')}"`,
  );
}
