import { useEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { analytics } from "#core/base/analytics/analytics.ts";
import { ShareCardOpen } from "#core/base/analytics/analyticsEvents.ts";
import { useT } from "#core/base/locale/translate.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import type { Note } from "#core/data/backend/records/notes.ts";
import { ModalScrim } from "#design/dialogs/ModalShell.tsx";
import { Button } from "#design/foundations/Button.tsx";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { flagAttr } from "#design/foundations/markup.ts";
import { RoundIconButton } from "#design/foundations/RoundIconButton.tsx";
import { useCompactAttr } from "#design/foundations/sizeClass.ts";
import { useEscapeKey } from "#design/interaction/useEscapeKey.ts";
import { SHARE_CARD_WIDTH } from "./renderShareCardPng.ts";
import { SHARE_CARD_VARIANTS, ShareCard } from "./ShareCard.tsx";
import { copyShareCard, saveShareCard } from "./shareCardActions.ts";

interface ShareCardModalProps {
  note: Note;
  book: Book | null;
  onClose: () => void;
}

/** Shows a note's card in its forms, to be copied or saved as a picture. */
export function ShareCardModal({ note, book, onClose }: ShareCardModalProps) {
  const t = useT();
  const [shown, setShown] = useState(0);
  const { card, busy, error, run } = useShareCardExport();
  const variant = SHARE_CARD_VARIANTS[shown] ?? "cover";
  const turn = (by: number) => setShown((shown + by + SHARE_CARD_VARIANTS.length) % SHARE_CARD_VARIANTS.length);
  useEscapeKey(onClose, { capture: true });
  useEffect(() => analytics.track(ShareCardOpen), []);
  return createPortal(
    <ModalScrim onDismiss={onClose} label={t("notes.shareCard.share")}>
      {/* The picture is taken of this one, which is never made smaller. */}
      <div className="share-card-offscreen" aria-hidden="true">
        <div ref={card}>
          <ShareCard note={note} book={book} variant={variant} />
        </div>
      </div>
      <div data-testid="share-card-modal" className="share-card-shell" data-compact={useCompactAttr()}>
        <div className="share-card-stage">
          <TurnButton dir="left" title={t("common.prev")} onClick={() => turn(-1)} />
          <Preview note={note} book={book} variant={variant} />
          <TurnButton dir="right" title={t("common.next")} onClick={() => turn(1)} />
        </div>
        <div data-testid="share-card-dots" className="share-card-dots" aria-hidden="true">
          {SHARE_CARD_VARIANTS.map((name) => (
            <span key={name} data-testid="share-card-dot" data-current={flagAttr(name === variant)} />
          ))}
        </div>
        <div className="share-card-actions">
          <Button
            variant="outline"
            data-testid="share-card-copy-btn"
            busy={busy === "copy"}
            disabled={busy === "save"}
            onClick={() => run("copy", copyShareCard)}
          >
            {t("notes.shareCard.copyImage")}
          </Button>
          <Button
            variant="primary"
            data-testid="share-card-save-btn"
            busy={busy === "save"}
            disabled={busy === "copy"}
            onClick={() => run("save", (element) => saveShareCard(element, note.id))}
          >
            {t("notes.shareCard.save")}
          </Button>
        </div>
        {error && (
          <p className="share-card-error" role="alert">
            {error}
          </p>
        )}
        <div className="share-card-close">
          <RoundIconButton
            testId="share-card-close"
            iconUrl={iconUrlFor("x")}
            title={t("common.close")}
            ariaLabel={t("common.close")}
            onClick={onClose}
          />
        </div>
      </div>
    </ModalScrim>,
    document.body,
  );
}

function TurnButton({ dir, title, onClick }: { dir: "left" | "right"; title: string; onClick: () => void }) {
  return (
    <RoundIconButton
      testId={`share-card-${dir}`}
      iconUrl={iconUrlFor(`chevron-${dir}`)}
      title={title}
      ariaLabel={title}
      onClick={onClick}
    />
  );
}

function Preview(card: Parameters<typeof ShareCard>[0]) {
  const [frame, setFrame] = useState<HTMLElement | null>(null);
  return (
    <div ref={setFrame} data-testid="share-card-preview" className="share-card-preview">
      <div style={{ zoom: useFitScale(frame) }}>
        <ShareCard {...card} />
      </div>
    </div>
  );
}

/** How much smaller the card has to be to fit into the width of its frame. */
function useFitScale(frame: HTMLElement | null): number {
  const [scale, setScale] = useState(1);
  useEffect(() => {
    if (!frame) return;
    const observer = new ResizeObserver(() => setScale(Math.min(1, frame.clientWidth / SHARE_CARD_WIDTH)));
    observer.observe(frame);
    return () => observer.disconnect();
  }, [frame]);
  return scale;
}

type ExportAction = (card: HTMLElement) => Promise<string | null>;

/** Copies or saves the card as a picture, one at a time. */
function useShareCardExport() {
  const card = useRef<HTMLDivElement>(null);
  const [busy, setBusy] = useState<"idle" | "copy" | "save">("idle");
  const [error, setError] = useState<string | null>(null);
  const run = async (kind: "copy" | "save", action: ExportAction) => {
    const element = card.current?.firstElementChild;
    if (!(element instanceof HTMLElement)) return;
    setBusy(kind);
    setError(null);
    setError(await action(element));
    setBusy("idle");
  };
  return { card, busy, error, run };
}
