import { messageOf } from "#core/base/logging/messageOf.ts";
import { SearchIndexCore } from "#core/text/search/SearchIndexCore.ts";
import type { FromSearchIndexWorker, ToSearchIndexWorker } from "#core/text/search/searchIndexMessages.ts";

const core = new SearchIndexCore();
const post = (message: FromSearchIndexWorker) => self.postMessage(message);

self.onmessage = ({ data: { requestId, ...request } }: MessageEvent<ToSearchIndexWorker>) => {
  core.handle(request).then(
    (answer) => post({ requestId, kind: "answer", answer }),
    (error: unknown) => post({ requestId, kind: "error", message: messageOf(error) }),
  );
};
