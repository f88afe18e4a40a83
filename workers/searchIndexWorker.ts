import { type IndexPortion, wordIndexer } from "#core/text/search/wordIndex.ts";

const index = wordIndexer();

self.onmessage = ({ data }: MessageEvent<IndexPortion>) => self.postMessage(index(data));
