import { messageOf } from "#core/base/logging/messageOf.ts";
import { SearchIndexCore } from "#core/text/search/SearchIndexCore.ts";
import type { FromSearchIndexWorker, ToSearchIndexWorker } from "#core/text/search/searchIndexMessages.ts";

const core = new SearchIndexCore();
const post = (message: FromSearchIndexWorker, transfer: ArrayBuffer[] = []) => self.postMessage(message, { transfer });

self.onmessage = ({ data: { requestId, ...request } }: MessageEvent<ToSearchIndexWorker>) => {
  try {
    const answer = core.handle(request);
    // The page would have to copy the parts of an index.
    post({ requestId, kind: "answer", answer }, answer && "data" in answer ? [answer.data.buffer] : []);
  } catch (error) {
    post({ requestId, kind: "error", message: messageOf(error) });
  }
};
