import { promptLanguage } from "../llm/prompts/languageNames.ts";
import type { ChatMessage } from "../llm/types.ts";
import type { ChatTurn } from "./chatHistory.ts";

/** What of the book the model is given: what has been read, the selected passage, or all of it. */
export type ChatScope = "read" | "sel" | "all";

/** Begins the line in which an answer quotes the sentence that it rests on. */
const CITE_MARKER = "CITE:";

/** About 4,000 tokens, in any script: what the smallest models have room for beside the page and the answer. */
const HISTORY_MAX_BYTES = 16_000;

export function buildBookChatSystemPrompt(title: string, bookLanguage: string, targetLanguage: string): string {
  const language = promptLanguage(bookLanguage);
  const reply = promptLanguage(targetLanguage);
  return [
    "You are reading a book together with the user and discussing it.",
    `The book is "${title}", written in ${language}.`,
    `Reply in ${reply}, in plain text without markup.`,
    `The user is learning ${language}: expect questions about grammar, wording or the culture behind the text, and answer those in ${reply} as well, quoting the ${language} text where it helps.`,
    "Use only what you are given about the book; when the answer is not in the provided text, say so plainly instead of guessing.",
    `When your answer rests on a sentence of the given text, end your reply with one last line: "${CITE_MARKER} " followed by that sentence, or the part of it you used, copied exactly from the text and without quotation marks around it.`,
  ].join(" ");
}

export interface ChatContext {
  scope: ChatScope;
  /** The passage selected last. */
  passage: string | null;
  pageText: string;
  related: readonly string[];
}

export function buildChatContext({ scope, passage, pageText, related }: ChatContext): ChatMessage[] {
  if (scope === "sel") {
    return [
      fromUser(
        passage
          ? `The user is asking about this passage:\n\n${passage}`
          : "The user has not selected a passage in the book.",
      ),
    ];
  }
  const page = fromUser(`The user is currently on this page:\n\n${pageText}`);
  if (related.length === 0) return [page];
  const source = scope === "all" ? "the book" : "what the user has already read";
  return [page, fromUser(`Related passages from ${source}:\n\n${related.join("\n\n")}`)];
}

/** The newest turns that a model has room for, beginning with a question. */
export function recentTurns(history: readonly ChatTurn[]): ChatMessage[] {
  const encoder = new TextEncoder();
  let room = HISTORY_MAX_BYTES;
  let first = history.length;
  while (first > 0) {
    room -= encoder.encode(history[first - 1]!.content).length;
    if (room < 0) break;
    first -= 1;
  }
  const fitting = history.slice(first);
  return fitting
    .slice(
      Math.max(
        fitting.findIndex(({ role }) => role === "user"),
        0,
      ),
    )
    .map(({ role, content }) => ({ role, content }));
}

function fromUser(content: string): ChatMessage {
  return { role: "user", content };
}
