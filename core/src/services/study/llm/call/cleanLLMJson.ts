import { jsonrepair } from "jsonrepair";

/** Mending a long text of quotation marks takes minutes, and no model says as much as this. */
const REPAIR_MAX_CHARS = 60_000;

/** The JSON of an answer that may talk before and after it, and may be cut off or loosely written. */
export function cleanLLMJson(text: string): string {
  if (!text) return text;
  const start = text.search(/[{[]/);
  if (start < 0) return jsonrepair(text);
  const end = text.lastIndexOf(text[start] === "{" ? "}" : "]");
  const json = end > start ? text.slice(start, end + 1) : withoutCutText(text.slice(start));
  if (isJson(json)) return json;
  if (json.length > REPAIR_MAX_CHARS) throw new SyntaxError("too long to be mended");
  return jsonrepair(json);
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

/** Half a word would pass for a whole one. */
function withoutCutText(json: string): string {
  const cut = json.replace(/"(?:[^"\\]|\\.)*"/gs, (text) => " ".repeat(text.length)).indexOf('"');
  return cut < 0 ? json : json.slice(0, cut);
}
