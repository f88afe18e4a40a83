/*
 * Shows a modal that offers a choice between starting as a guest and registering, and tracks its
 * opening and the choice made. GuestDialog decides whether anything is rendered and passes the
 * remaining props down through the card to the actions. The parent owns the open flag, the loading
 * state and the error.
 */
import { useContext, useEffect } from "react";
import { createPortal } from "react-dom";
import { analytics } from "#core/base/analytics/analytics.ts";
import { GuestDialogChoose, GuestDialogView } from "#core/base/analytics/analyticsEvents.ts";
import { useT } from "#core/base/locale/translate.ts";
import { AuthErrorBox } from "#design/auth/AuthErrorBox.tsx";
import { DialogTitleContext } from "#design/dialogs/dialogTitle.ts";
import { ModalShell } from "#design/dialogs/ModalShell.tsx";
import { Button } from "#design/foundations/Button.tsx";
import { AuthLink } from "./AuthLink.tsx";

interface GuestDialogProps {
  open: boolean;
  onClose: () => void;
  onStart: () => void;
  loading: boolean;
  /** Why the last start failed. */
  error: string | null;
}

/** Asks whether it is to be an account after all, before a guest's is made. */
export function GuestDialog({ open, onClose, ...actions }: GuestDialogProps) {
  // Placed before the early return so that the hook runs while closed as well. Depending on open
  // alone gives one view event for each opening, not one for each change of loading or error.
  useEffect(() => {
    if (open) analytics.track(GuestDialogView);
  }, [open]);
  if (!open) return null;
  // Rendered into the body, outside the layout's DOM, though it remains a child of the calling
  // screen in React's tree.
  return createPortal(
    <div data-testid="guest-dialog" className="guest-dialog">
      <ModalShell scrim="plain" onDismiss={onClose}>
        <GuestDialogCard {...actions} />
      </ModalShell>
    </div>,
    document.body,
  );
}

/**
 * A component of its own, so that DialogTitleContext is read below ModalShell; a read in
 * GuestDialog would sit above it and miss a value provided there.
 */
function GuestDialogCard(actions: Omit<GuestDialogProps, "open" | "onClose">) {
  const t = useT();
  return (
    <div className="guest-card">
      <h2 className="guest-card-title" id={useContext(DialogTitleContext)}>
        {t("guest.continueAsGuest")}
      </h2>
      <p className="auth-blurb">{t("home.emptyDescription")}</p>
      <GuestDialogActions {...actions} />
    </div>
  );
}

function GuestDialogActions({ onStart, loading, error }: Omit<GuestDialogProps, "open" | "onClose">) {
  const t = useT();
  const choose = (choice: "register" | "guest") => analytics.track(GuestDialogChoose, { choice });
  return (
    <div className="guest-card-actions">
      {error && <AuthErrorBox testId="guest-error" message={error} />}
      <Button
        variant="primary"
        size="touch"
        block
        busy={loading}
        data-testid="guest-dialog-start"
        onClick={() => {
          // The choice is tracked before the start, so it counts even when the start fails, and a
          // second try counts again.
          choose("guest");
          onStart();
        }}
      >
        {loading ? "..." : t("onboarding.startReading")}
      </Button>
      <AuthLink href="/register" testId="guest-dialog-register" onFollow={() => choose("register")}>
        {t("register.create")}
      </AuthLink>
    </div>
  );
}
