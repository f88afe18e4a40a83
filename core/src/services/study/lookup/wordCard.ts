import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { messageOf } from "#core/base/logging/messageOf.ts";
import type { LookupPosition, LookupResult } from "#core/reader/readerState.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { reportLlmFailure } from "../llm/failures/reportLlmFailure.ts";
import { lookupWord } from "./lookupWord.ts";
import { fetchVerbTable } from "./verbTables.ts";

const reportFailure = (error: unknown) => reportLlmFailure(error, "lookup");

/**
 * Opens the card of a word at the tapped point and fills it. `context` is the sentence that the word stands in. `report` is
 * told when nobody can explain the word, and the card has closed.
 */
export async function openWordCard(
  word: string,
  position: LookupPosition,
  context?: string,
  report: (error: unknown) => unknown = reportFailure,
): Promise<void> {
  const { book, targetLanguage, setSelectedWord, setLookupResult } = useReaderStore.getState();
  const language = book?.language || "de";
  // Each tap has a point of its own: the same word may be tapped again, in another sentence.
  const isOpen = () => useReaderStore.getState().lookupPosition === position;
  const show = (result: LookupResult) => isOpen() && setLookupResult(result);

  clientLogger.info("[useLookup] open", { word, position });
  setSelectedWord(word, position);
  if (!isOpen()) return;
  try {
    const result = await lookupWord(word, language, targetLanguage, context);
    show(result);
    if (result.posCategory === "verb") void fetchVerbTable(result, word, language, targetLanguage, show);
  } catch (error) {
    if (!isOpen()) return;
    clientLogger.info("[useLookup] dismiss", { word, reason: "lookupFailed", error: messageOf(error) });
    setSelectedWord(null);
    await report(error);
  }
}

export function dismissLookup(): void {
  const { selectedWord, setSelectedWord } = useReaderStore.getState();
  if (selectedWord === null) return;
  clientLogger.info("[useLookup] dismiss", { word: selectedWord, reason: "dismissLookup" });
  setSelectedWord(null);
}
