/*
 * Lets the user hear a word and type it, then compares the two. One headword is both what is
 * spoken and what is expected, so they can't differ. The card keeps no answer of its own: typing
 * and checking go up through the callbacks and come back in the slot, whose `drillChecked` swaps
 * the field for the answer lines. A wide window replays by a hint and a key, a compact one gets
 * buttons for replaying and checking.
 */
import type { KeyboardEvent } from "react";
import { useT, useUiLocale } from "#core/base/locale/translate.ts";
import { posLabel } from "#core/data/vocabulary/partsOfSpeech.ts";
import { UnderlineInput } from "#design/controls/UnderlineInput.tsx";
import { Button } from "#design/foundations/Button.tsx";
import { useCompact, useDeviceForm } from "#design/foundations/sizeClass.ts";
import { CardFace, CardFaceHint } from "#design/review/CardFace.tsx";
import { useSpeakText } from "../reader/words/useSpeakText.ts";
import { cardWordOf } from "./cardWord.ts";
import { ReviewAnswerLines } from "./ReviewAnswerLines.tsx";
import type { ReviewCardProps } from "./ReviewCardSlot.tsx";

/** The texts name the key of a Mac. */
const COMMAND_KEY = navigator.userAgent.includes("Mac") ? "⌘" : "Ctrl+";

/** Speaks a word, which is to be typed. */
export function DictationCard({ slot, onAnswer, onCheck }: ReviewCardProps) {
  const t = useT();
  const compact = useCompact();
  const { entry, answer, drillChecked, exitDir } = slot;
  const { headword } = cardWordOf(entry);
  const { speaking, isSupported, toggle } = useSpeakText(headword, entry.language, "review");
  const locale = useUiLocale();
  const replayOnCtrlR = (event: KeyboardEvent) => {
    // Ctrl and the command key both count on every system, though the hint names just one. Lower
    // case is compared because Shift or Caps Lock makes the key "R". Other keys return before
    // their default is touched, so Ctrl+C still copies.
    if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== "r") return;
    // Without this, the window would reload.
    event.preventDefault();
    // The reload has been prevented by now, even where nothing can be spoken. While the word is
    // still being spoken, the key stops it, as the button does.
    if (isSupported) toggle(event);
  };
  // The key handler sits on the wrapper and gets what bubbles up from the field, so it works while
  // the user is typing.
  return (
    <CardFace
      pos={entry.posCategory ? posLabel(entry.posCategory, locale).label : undefined}
      posCategory={entry.posCategory}
      book={entry.bookTitle}
      language={entry.language}
      body="center"
      size={useDeviceForm()}
      hint={!compact && <CardFaceHint>{t("review.dictationHint").replace("⌘", COMMAND_KEY)}</CardFaceHint>}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys come from the field inside */}
      <div
        data-testid="answer-cards"
        className="review-dictation"
        data-exit={exitDir ?? undefined}
        onKeyDown={replayOnCtrlR}
      >
        {isSupported && (
          <Button
            variant="speak"
            size="lg"
            aria-label={t("tts.listen")}
            title={t("tts.listen")}
            data-speaking={speaking ? "true" : undefined}
            onClick={toggle}
          />
        )}
        <p className="review-dictation-task">{t("review.listenAndType")}</p>
        {drillChecked ? (
          <ReviewAnswerLines answer={answer} expected={headword} language={entry.language} />
        ) : (
          <UnderlineInput value={answer} ariaLabel={t("review.listenAndType")} onChange={onAnswer} onEnter={onCheck} />
        )}
        {compact && !drillChecked && (
          <div className="review-dictation-actions">
            <Button variant="ghost" size="touch" onClick={toggle}>
              {t("review.replay")}
            </Button>
            <Button variant="primary" size="touch" onClick={onCheck}>
              {t("review.checkAnswer")}
            </Button>
          </div>
        )}
      </div>
    </CardFace>
  );
}
