import { messageOf } from "#core/base/logging/messageOf.ts";
import { SearchIndexCore } from "#core/text/search/SearchIndexCore.ts";
import type { FromSearchIndexWorker, ToSearchIndexWorker } from "#core/text/search/searchIndexMessages.ts";

const core = new SearchIndexCore();
const post = (message: FromSearchIndexWorker) => self.postMessage(message);

self.onmessage = ({ data: { requestId, ...request } }: MessageEvent<ToSearchIndexWorker>) => {
  try {
    post({ requestId, kind: "answer", answer: core.handle(request) });
  } catch (error) {
    post({ requestId, kind: "error", message: messageOf(error) });
  }
};
