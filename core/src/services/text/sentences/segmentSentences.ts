const segmenter = new Intl.Segmenter(undefined, { granularity: "sentence" });

/**
 * The sentences of a text, each with the blanks and the line break after it; joined they give the text back.
 * A line feed always ends a sentence, so lines are cut one by one, which spares the segmenter long inputs.
 */
export function segmentSentences(text: string): string[] {
  const sentences: string[] = [];
  let lineStart = 0;
  while (lineStart < text.length) {
    const lineFeed = text.indexOf("\n", lineStart);
    const lineEnd = lineFeed < 0 ? text.length : lineFeed + 1;
    if (lineFeed === lineStart) {
      sentences.push("\n");
    } else {
      for (const { segment } of segmenter.segment(text.slice(lineStart, lineEnd))) sentences.push(segment);
    }
    lineStart = lineEnd;
  }
  return sentences;
}
