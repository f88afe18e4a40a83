import { analytics } from "#core/base/analytics/analytics.ts";
import { SentenceAnalyze, SentenceAnalyzeBlocked, SentenceAnalyzeFail } from "#core/base/analytics/analyticsEvents.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { textsAround } from "#core/text/pages/pages.ts";
import { sentenceOfPassage } from "#core/text/sentences/sentenceOfPassage.ts";
import { llmFailureReason } from "../llm/failures/llmErrors.ts";
import { reportLlmFailure } from "../llm/failures/reportLlmFailure.ts";
import { takeAnalysis } from "./takeAnalysis.ts";

/** The analysis that was asked for last. */
let newest: object | undefined;

/** Explains the sentence that the text lies in, in the overlay of the page. Never fails. */
export async function analyzeSelection(text: string, rawStart?: number): Promise<void> {
  const { book, currentPage, targetLanguage, setSelectedText, setAnalysisLoading, setAnalysisResults } =
    useReaderStore.getState();
  const language = book?.language || "de";
  const passage = sentenceOfPassage(text, textsAround(currentPage, rawStart));
  const analysis = {};
  newest = analysis;
  const isOpen = () => newest === analysis && useReaderStore.getState().selectedText === passage;

  setSelectedText(passage);
  setAnalysisLoading(true);
  try {
    const sentences = await takeAnalysis(passage, language, targetLanguage);
    if (isOpen()) setAnalysisResults(sentences);
    analytics.track(SentenceAnalyze, { language });
  } catch (error) {
    const reason = llmFailureReason(error);
    analytics.track(reason === "no-ai" ? SentenceAnalyzeBlocked : SentenceAnalyzeFail, { reason });
    if (!isOpen()) return;
    dismissAnalysis();
    await reportLlmFailure(error, "analyze");
  }
}

export function dismissAnalysis(): void {
  const { selectedText, setSelectedText, setAnalysisResults } = useReaderStore.getState();
  if (selectedText === null) return;
  setSelectedText(null);
  setAnalysisResults([]);
}
