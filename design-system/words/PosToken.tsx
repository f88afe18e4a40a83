/*
 * Shows one word either as a pressable token with its part of speech or as plain text. PosToken
 * chooses by tone: only "active" hands the remaining props to ActivePosToken. With another tone,
 * or none, just the word is rendered, so a badge, category or click handler given along has no
 * effect.
 */
import { flagAttr } from "../foundations/markup.ts";
import { activateOnEnterOrSpace } from "../interaction/activateOnEnterOrSpace.ts";

/** The parts of speech that carry a colour. */
export const CONTENT_POS: readonly string[] = ["noun", "verb", "adjective", "adverb", "preposition"];

export interface ActivePosTokenProps {
  word: string;
  badge?: string;
  title?: string;
  category?: string;
  paper?: string;
  onClick?: () => void;
}

export interface PosTokenProps extends ActivePosTokenProps {
  tone?: "active" | "disabled" | "punctuation";
}

/** One word of an analysed sentence. */
export function PosToken({ tone, ...token }: PosTokenProps) {
  return (
    <span className="u-contents" data-testid="pos-token">
      {tone === "active" ? (
        <ActivePosToken {...token} />
      ) : (
        <span className={tone === "disabled" ? "pos-token pos-token-disabled" : "pos-token"}>{token.word}</span>
      )}
    </span>
  );
}

export function ActivePosToken({ word, badge, title, category, paper, onClick }: ActivePosTokenProps) {
  // A category outside CONTENT_POS still reaches data-pos: "article" is written there, but
  // flagAttr gets false for data-content, while "noun" gives true.
  return (
    <span
      className="pos-token"
      data-pos={category}
      data-content={flagAttr(category !== undefined && CONTENT_POS.includes(category))}
      data-paper={paper}
    >
      {/* biome-ignore lint/a11y/useSemanticElements: a word of a sentence wraps like text, which a button doesn't */}
      <span
        className="pos-token-word corvane-ia"
        data-interactive=""
        data-pos-category={category}
        title={title}
        role="button"
        tabIndex={0}
        onClick={onClick}
        onKeyDown={activateOnEnterOrSpace(onClick)}
      >
        {word}
      </span>
      <PosTokenBadge badge={badge} />
    </span>
  );
}

export function PosTokenBadge({ badge }: { badge?: string }) {
  // An empty badge counts as none, so no empty span is left beside the word.
  return badge ? <span className="pos-token-badge">{badge}</span> : null;
}
