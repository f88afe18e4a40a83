/*
 * Answers search requests from one index that lives as long as the worker. The rehearsal runs
 * before the handler is set, on an index of its own, so its practice text never turns up in real
 * answers.
 */
import { messageOf } from "#core/base/logging/messageOf.ts";
import { SearchIndexCore } from "#core/text/search/SearchIndexCore.ts";
import type {
  FromSearchIndexWorker,
  SearchIndexAnswers,
  ToSearchIndexWorker,
} from "#core/text/search/searchIndexMessages.ts";

/** Runs a first search for practice, since it takes several times as long as the next one. */
function rehearse(): void {
  const sentences = ["It was late, and the old man by the sea was still waiting. ", "Nobody came.\n"];
  const displayText = sentences.join("").repeat(50);
  // The text has 3600 characters, so the offsets run 0, 36, 72 up to 3564, evenly spaced.
  const displayEnds = Uint32Array.from({ length: 100 }, (_, at) => Math.ceil((at * displayText.length) / 100));
  const rehearsal = new SearchIndexCore();
  rehearsal.handle({ kind: "text", language: "en", displayText, displayEnds });
  const search = () => rehearsal.handle({ kind: "search", query: "old sea", withQuery: [], maxHits: 9 });
  search();
  const index = rehearsal.handle({ kind: "index" }) as SearchIndexAnswers["index"];
  rehearsal.handle({ kind: "import", language: "en", ...index });
  search();
}

rehearse();
const core = new SearchIndexCore();
const post = (message: FromSearchIndexWorker) => self.postMessage(message);

// Every reply, error or not, carries the requestId of its request, so the asker can match them.
self.onmessage = ({ data: { requestId, ...request } }: MessageEvent<ToSearchIndexWorker>) => {
  try {
    post({ requestId, kind: "answer", answer: core.handle(request) });
  } catch (error) {
    post({ requestId, kind: "error", message: messageOf(error) });
  }
};
