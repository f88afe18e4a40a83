import { useEffect, useRef, useState } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { type Handwriting, recognizeHandwriting } from "#core/reader/recall/recognizeHandwriting.ts";

/** How long the pen has to rest before the text is read: it often comes back to a word. */
const HANDWRITING_SETTLE_MS = 400;

interface HandwritingText {
  /** The text that was read last. */
  text: string;
  isReading: boolean;
  /** Resolves with all that is written now, read at once; null when it could not be read. */
  readNow: () => Promise<string | null>;
}

/** Reads along while somebody writes. */
export function useHandwritingText(strokes: Handwriting, language: string): HandwritingText {
  const [read, setRead] = useState<{ strokes: Handwriting; text: string }>({ strokes: [], text: "" });
  const readOnce = useRef<() => Promise<string | null>>(async () => "");

  useEffect(() => {
    let isNewest = true;
    let reading: Promise<string | null> | undefined;
    // After a fresh start, what stood on the sheet before must not come back.
    if (strokes.length === 0) setRead({ strokes, text: "" });
    const start = async () => {
      const text = await recognizeHandwriting(strokes, language).catch((error) => {
        clientLogger.report.error("[recall] handwriting recognition failed", error);
        return null;
      });
      if (isNewest) setRead((before) => ({ strokes, text: text ?? before.text }));
      return text;
    };
    readOnce.current = () => {
      reading ??= start();
      return reading;
    };
    const timer = setTimeout(() => void readOnce.current(), HANDWRITING_SETTLE_MS);
    return () => {
      isNewest = false;
      clearTimeout(timer);
    };
  }, [strokes, language]);

  const isWritten = strokes.length > 0;
  return {
    text: isWritten ? read.text : "",
    isReading: isWritten && read.strokes !== strokes,
    readNow: () => readOnce.current(),
  };
}
