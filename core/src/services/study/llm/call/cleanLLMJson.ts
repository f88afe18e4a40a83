import { jsonrepair } from "jsonrepair";

/** The JSON of an answer that may talk before and after it, and may be cut off or loosely written. */
export function cleanLLMJson(text: string): string {
  if (!text) return text;
  const start = text.search(/[{[]/);
  if (start < 0) return jsonrepair(text);
  const end = text.lastIndexOf(text[start] === "{" ? "}" : "]");
  return jsonrepair(text.slice(start, end > start ? end + 1 : undefined));
}
