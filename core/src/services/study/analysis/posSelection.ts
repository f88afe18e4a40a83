import { onOneLine } from "#core/base/language/onOneLine.ts";
import { tWithMessages } from "#core/base/locale/messages.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { textsAround } from "#core/text/pages/pages.ts";
import { sanitizeSentence } from "#core/text/sentences/sanitizeSentence.ts";
import { sentenceOfPassage } from "#core/text/sentences/sentenceOfPassage.ts";
import { requireLLM } from "../llm/call/requireLLM.ts";
import { llmError } from "../llm/failures/llmErrors.ts";
import { reportLlmFailure } from "../llm/failures/reportLlmFailure.ts";
import { llmTokenize } from "../llm/prompts/llmTokenize.ts";

/**
 * Colours the words of the sentence that the text lies in by their parts of speech, or takes the colours away when it has
 * them. Never fails.
 */
export async function posSelection(selected: string, rawStart?: number): Promise<void> {
  const { book, currentPage, classifiedParagraphs, posHighlight, ...store } = useReaderStore.getState();
  const { setPOSHighlight, clearPOSHighlight, setToastMessage } = store;
  // The words are looked for in the display text.
  const text = sanitizeSentence(sentenceOfPassage(selected, textsAround(currentPage, rawStart))).displayText;
  clearPOSHighlight();
  if (posHighlight?.text === text) return;

  const paragraphIndex = locateParagraphForPos(
    text,
    classifiedParagraphs.map(({ display }) => display),
  );
  if (paragraphIndex < 0) {
    setToastMessage(tWithMessages(useLocaleStore.getState().locale, "toast.posFailed"));
    return;
  }
  const pending = { paragraphIndex, text, tokens: [] };
  const isOpen = () => useReaderStore.getState().posHighlight === pending;
  setPOSHighlight(pending);
  try {
    const { tokens } = await llmTokenize(text, book?.language || "de", await requireLLM("pos"));
    if (tokens.length === 0) throw llmError("LLM_EMPTY_ANALYSIS", 0, "", "");
    if (!isOpen()) return;
    setPOSHighlight({ ...pending, tokens });
  } catch (error) {
    if (!isOpen()) return;
    clearPOSHighlight();
    await reportLlmFailure(error, "pos");
  }
}

/** The position of the paragraph that holds the text, if need be only its first words; -1 when there is none. */
export function locateParagraphForPos(text: string, paragraphs: readonly string[]): number {
  const exact = paragraphs.findIndex((paragraph) => paragraph.includes(text));
  if (exact >= 0) return exact;
  const passage = onOneLine(text);
  const beginning = passage.split(" ", 5).join(" ");
  const whole = paragraphs.findIndex((paragraph) => onOneLine(paragraph).includes(passage));
  return whole >= 0 ? whole : paragraphs.findIndex((paragraph) => onOneLine(paragraph).includes(beginning));
}
