import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import type { LlmWire } from "../types.ts";

/** What a model says in a whole answer. Another program's page counts as one without words. */
export function answerText(wire: LlmWire, body: string): string {
  try {
    const { choices, content } = fieldsOf(JSON.parse(body));
    const [choice] = Array.isArray(choices) ? choices : [];
    const { message } = fieldsOf(choice);
    return withoutThoughts(contentText(wire === "anthropic" ? content : fieldsOf(message).content)).trim();
  } catch {
    return "";
  }
}

/** The words of a message: a text, or a list of parts, of which only those that are said count. */
export function contentText(content: unknown): string {
  if (typeof content === "string") return content;
  const parts = Array.isArray(content) ? content : [];
  return parts
    .map(fieldsOf)
    .map(({ type, text }) => (type === "text" && typeof text === "string" ? text : ""))
    .join("");
}

const THOUGHTS_BEGIN = ["<think>", "<thinking>", "<thought>", "<reasoning>", "[think]", "<|channel|>"];
const THOUGHTS_END = /^.*(?:<\/(?:think|thinking|thought|reasoning)>|\[\/think\]|<\|channel\|>final<\|message\|>)\s*/is;

/** Some models write down their reasoning first, between marks. The end of it, or of the first mark, may still be coming. */
export function withoutThoughts(text: string): string {
  const said = text.replace(THOUGHTS_END, "");
  const beginning = said.trim().toLowerCase();
  const isThought = THOUGHTS_BEGIN.some((mark) => beginning.startsWith(mark) || mark.startsWith(beginning));
  return isThought ? "" : said;
}
