import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import { contentText, withoutThoughts } from "../llm/call/answerText.ts";

export type StreamEvent = "end" | { text: string } | undefined;

export interface StreamedAnswer {
  text: string;
  /** Whether the end marker came. */
  complete: boolean;
}

interface ReadStream extends StreamedAnswer {
  /** All that came while the model said nothing. */
  unsaid: string;
}

/** A model that repeats itself without end is cut off, and so is an event that never ends. */
const ANSWER_MAX_CHARS = 200_000;

/**
 * Hears out a stream of events and reports the whole text so far at each new piece. Never fails: a broken stream is an
 * incomplete answer.
 */
export async function readSseStream(
  body: ReadableStream<Uint8Array<ArrayBuffer>>,
  onDelta: (text: string) => void,
  parseEvent: (event: string) => StreamEvent,
): Promise<ReadStream> {
  const reader = body.pipeThrough(new TextDecoderStream()).getReader();
  const answer = { text: "", complete: false, unsaid: "" };
  let buffer = "";
  let heard = "";
  try {
    const isTooLong = () => Math.max(heard.length, buffer.length) >= ANSWER_MAX_CHARS;
    for (let chunk = await reader.read(); !chunk.done && !isTooLong(); chunk = await reader.read()) {
      if (!heard && answer.unsaid.length < ANSWER_MAX_CHARS) answer.unsaid += chunk.value;
      const events = (buffer + chunk.value).split(/\r?\n\r?\n/);
      buffer = events.pop() ?? "";
      for (const event of events) {
        const parsed = parseEvent(event);
        if (parsed === "end") answer.complete = true;
        if (parsed === "end" || !parsed?.text) continue;
        heard += parsed.text;
        answer.unsaid = "";
        answer.text = withoutThoughts(heard);
        onDelta(answer.text);
      }
    }
  } catch {
    // The connection broke: what has arrived is shown as cut off.
  } finally {
    reader.cancel().catch(() => undefined);
  }
  return answer;
}

export function parseOpenAiStreamLine(event: string): StreamEvent {
  // Some servers leave out the name of the field.
  const data = dataOf(event) ?? event.trim();
  if (data === "[DONE]") return "end";
  const { choices } = parsed(data);
  const [choice] = Array.isArray(choices) ? choices : [];
  return { text: contentText(fieldsOf(fieldsOf(choice).delta).content) };
}

export function parseAnthropicStreamLine(event: string): StreamEvent {
  const { type, delta } = parsed(dataOf(event) ?? "");
  if (type === "message_stop") return "end";
  const { type: kind, text } = fieldsOf(delta);
  return type === "content_block_delta" && kind === "text_delta" ? { text: contentText(text) } : undefined;
}

function dataOf(event: string): string | undefined {
  return /^data:(.*)$/m.exec(event)?.[1]?.trim();
}

/** The fields of an event; none when it is malformed. */
function parsed(data: string): Record<string, unknown> {
  try {
    return fieldsOf(JSON.parse(data));
  } catch {
    return {};
  }
}
