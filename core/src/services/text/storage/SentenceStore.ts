import type { SqliteSentenceStore } from "./SqliteSentenceStore.ts";

/** What the core asks of a sentence store. */
export type SentenceStore = Pick<SqliteSentenceStore, keyof SqliteSentenceStore>;
