import { useEffect, useState } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { canReadLanguage, openOcrForLanguage } from "#core/text/ocr/openOcrForLanguage.ts";
import type { RecallSheet } from "#design/ink/RecallAnswer.tsx";
import { useSheetStrokes } from "../ink/useSheetStrokes.ts";
import { useHandwritingText } from "./useHandwritingText.ts";

const nothing = () => [];

/** A sheet for an answer by hand. There is none for a language whose letters the recogniser doesn't know. */
export function useRecallSheet(isShown: boolean): {
  sheet: RecallSheet | undefined;
  readNow: () => Promise<string | null>;
} {
  const t = useT();
  const language = useReaderStore((state) => state.book?.language || "en");
  const { written, clear, ...strokes } = useSheetStrokes(nothing);
  const { text, isReading, readNow } = useHandwritingText(written, language);
  const { canRead, isOpening } = useRecogniser(language, isShown);
  const onClear = () => {
    clientLogger.info("[recall] clear sheet", { strokes: written.length });
    clear();
  };
  const status = isReading && isOpening ? t("upload.ocrLoading") : undefined;
  return { sheet: canRead ? { ...strokes, recognized: text, status, onClear } : undefined, readNow };
}

/** Opens the recogniser before the pen comes down, since that takes seconds. */
function useRecogniser(language: string, isWanted: boolean): { canRead: boolean; isOpening: boolean } {
  const [canRead, setCanRead] = useState(false);
  const [isOpening, setOpening] = useState(true);
  useEffect(() => {
    canReadLanguage(language).then(setCanRead, () => setCanRead(false));
  }, [language]);
  useEffect(() => {
    if (!isWanted) return;
    const opened = () => setOpening(false);
    openOcrForLanguage(language).then(opened, opened);
  }, [language, isWanted]);
  return { canRead, isOpening };
}
