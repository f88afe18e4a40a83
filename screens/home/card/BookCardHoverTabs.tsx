import { Link } from "react-router";
import { useT } from "#core/base/locale/translate.ts";
import { actionLabel } from "#design/foundations/actionLabel.ts";
import { Icon } from "#design/foundations/Icon.tsx";
import { flagAttr } from "#design/foundations/markup.ts";

interface BookCardHoverTabsProps {
  bookId: string;
  title: string;
  armed: boolean;
  /** Without this, the card has no tab for deleting. */
  onDelete?: () => void;
  onDisarm: () => void;
}

export function BookCardHoverTabs({ bookId, title, armed, onDelete, onDisarm }: BookCardHoverTabsProps) {
  const t = useT();
  const label = t(armed ? "home.deleteConfirm" : "home.deleteBook");
  return (
    <div className="book-card-actions">
      <Link
        data-testid="book-settings-btn"
        className="book-card-tab corvane-ia"
        to={bookSettingsHref(bookId)}
        title={t("home.bookSettings")}
        aria-label={actionLabel(t("home.bookSettings"), title)}
      >
        <Icon name="pencil" size={15} />
      </Link>
      {onDelete && (
        <button
          type="button"
          data-testid="book-delete-btn"
          className="book-card-tab corvane-ia"
          data-confirm={armed}
          data-confirming={flagAttr(armed)}
          title={label}
          aria-label={actionLabel(label, title)}
          onClick={onDelete}
          onBlur={onDisarm}
        >
          <Icon name="trash-2" size={15} />
        </button>
      )}
    </div>
  );
}

export function bookSettingsHref(bookId: string): string {
  return `/books/${encodeURIComponent(bookId)}/settings`;
}
