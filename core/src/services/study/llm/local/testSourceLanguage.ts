import { useReaderStore } from "#core/reader/useReaderStore.ts";

/** What a model is tried out on: the language of the open book. */
export function testSourceLanguage(): string {
  return useReaderStore.getState().book?.language || "de";
}
