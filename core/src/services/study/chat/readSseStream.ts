export type StreamEvent = "end" | { text: string } | undefined;

export interface StreamedAnswer {
  text: string;
  /** Whether the end marker came. */
  complete: boolean;
}

/**
 * Hears out a stream of events and reports the whole text so far at each new piece. Never fails: a broken stream is an
 * incomplete answer.
 */
export async function readSseStream(
  body: ReadableStream<Uint8Array<ArrayBuffer>>,
  onDelta: (text: string) => void,
  parseEvent: (event: string) => StreamEvent,
): Promise<StreamedAnswer> {
  const reader = body.pipeThrough(new TextDecoderStream()).getReader();
  const answer = { text: "", complete: false };
  let buffer = "";
  try {
    for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
      const events = (buffer + chunk.value).split(/\r?\n\r?\n/);
      buffer = events.pop() ?? "";
      for (const event of events) {
        const parsed = parseEvent(event);
        if (parsed === "end") answer.complete = true;
        if (parsed === "end" || !parsed?.text) continue;
        answer.text += parsed.text;
        onDelta(answer.text);
      }
    }
  } catch {
    // What has arrived is shown as cut off.
  } finally {
    reader.cancel().catch(() => undefined);
  }
  return answer;
}

interface OpenAiChunk {
  choices?: { delta?: { content?: string | null } }[];
}

export function parseOpenAiStreamLine(event: string): StreamEvent {
  // Some servers leave out the name of the field.
  const data = dataOf(event) ?? event.trim();
  if (data === "[DONE]") return "end";
  const chunk = parsed<OpenAiChunk>(data);
  return { text: chunk?.choices?.[0]?.delta?.content ?? "" };
}

interface AnthropicEvent {
  type?: string;
  delta?: { type?: string; text?: string };
}

export function parseAnthropicStreamLine(event: string): StreamEvent {
  const { type, delta } = parsed<AnthropicEvent>(dataOf(event) ?? "") ?? {};
  if (type === "message_stop") return "end";
  return type === "content_block_delta" && delta?.type === "text_delta" ? { text: delta.text ?? "" } : undefined;
}

function dataOf(event: string): string | undefined {
  return /^data:(.*)$/m.exec(event)?.[1]?.trim();
}

/** Nothing for a malformed event. */
function parsed<T>(data: string): T | null {
  try {
    return JSON.parse(data);
  } catch {
    return null;
  }
}
