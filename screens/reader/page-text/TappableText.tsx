import { type MouseEvent, type ReactNode, useContext } from "react";
import { markedEntryOf, wordKey } from "#core/data/vocabulary/wordForms.ts";
import { interactionAllows } from "#core/reader/useInteractionModeStore.ts";
import { isWordToken, splitWordTokens } from "#core/text/paragraphs/wordTokens.ts";
import { sentenceContaining } from "#core/text/sentences/sentenceContaining.ts";
import { PageTextContext } from "./PageTextContext.ts";

export interface TappableTextProps {
  text: string;
  drawn: string;
  /** The whole paragraph, in which a tapped word's sentence is looked for. */
  sentenceSource: string;
  /** Inside a noted passage other words leave the tap to the passage. */
  markedOnly?: boolean;
  /** How much of the text is set as an initial. */
  initialLength: number;
}

/** Text whose words can be tapped. */
export function TappableText({ text, drawn, sentenceSource, markedOnly, initialLength }: TappableTextProps) {
  const { hasWords, markedWords, marginNumbers, onWordClick, paper } = useContext(PageTextContext);
  const tokens = hasWords ? splitWordTokens(text) : [text];

  const onClick =
    onWordClick &&
    ((event: MouseEvent<HTMLElement>) => {
      event.stopPropagation();
      if (!interactionAllows("tapText")) return;
      const word = event.currentTarget.dataset.word ?? "";
      onWordClick(wordKey(word), event, sentenceContaining(sentenceSource, word) ?? sentenceSource);
    });

  const elements: ReactNode[] = [];
  let end = 0;
  for (const token of tokens) {
    const start = end;
    end += token.length;
    // The initial takes up what stands before it, such as a quotation mark.
    if (end < initialLength) continue;
    const content =
      start < initialLength ? (
        <>
          <span className="el-drop-cap">{drawn.slice(0, initialLength)}</span>
          {drawn.slice(initialLength, end)}
        </>
      ) : (
        drawn.slice(start, end)
      );
    if (!hasWords || !isWordToken(token)) {
      elements.push(<span key={start}>{content}</span>);
      continue;
    }
    const isMarked = markedWords !== undefined && markedEntryOf(markedWords, token) !== undefined;
    const number = isMarked ? marginNumbers?.get(wordKey(token).toLowerCase()) : undefined;
    const onWord = markedOnly && !isMarked ? undefined : onClick;
    elements.push(
      // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: hundreds of words can't be tab stops; a selection reaches the same tools
      <span
        key={start}
        className="clickable-word"
        data-word={token}
        data-interactive={onWord && ""}
        data-kind={isMarked ? "marked" : undefined}
        data-paper={isMarked ? paper : undefined}
        onClick={onWord}
      >
        {content}
        {number !== undefined && (
          <sup className="clickable-word-sup" aria-hidden="true">
            {number}
          </sup>
        )}
      </span>,
    );
  }
  return elements;
}
