import { type KeyboardEvent, useContext, useEffect, useState } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { addBookmark, loadBookmarks, readerPlace } from "#core/reader/bookmarks/bookmarkOps.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { DialogTitleContext } from "#design/dialogs/dialogTitle.ts";
import { ModalShell } from "#design/dialogs/ModalShell.tsx";
import { Button } from "#design/foundations/Button.tsx";
import "./bookmarks.css";

/** Asks for a label before the reader's place is marked. */
export function BookmarkDialog({ close }: { close: () => void }) {
  return (
    <div data-testid="bookmark-dialog" className="el-dialog-mount" data-interactive="">
      <ModalShell scrim="plain" onDismiss={close}>
        <BookmarkCard close={close} />
      </ModalShell>
    </div>
  );
}

function BookmarkCard({ close }: { close: () => void }) {
  const t = useT();
  const [label, setLabel] = useState("");
  const isSaving = useReaderStore((state) => state.bookmarkSaving);
  const [place] = useState(readerPlace);
  const bookId = useReaderStore((state) => state.book?.id);
  useEffect(() => {
    // Another computer may have marked the page since the book was opened.
    if (bookId) void loadBookmarks(bookId);
  }, [bookId]);
  const save = async () => {
    if (await addBookmark(label, place)) close();
  };
  const handleKeyDown = (event: KeyboardEvent) => {
    if (event.key === "Enter" && !event.nativeEvent.isComposing) void save();
  };
  return (
    <div className="bookmark-card" data-instance="bookmark-card" data-tour-target="bookmark">
      <h2 id={useContext(DialogTitleContext)} className="u-title">
        {t("bookmarks.addTitle")}
      </h2>
      {place.anchorText && (
        <p className="bookmark-quote" lang={useReaderStore.getState().book?.language}>
          {place.anchorText}
        </p>
      )}
      <input
        // biome-ignore lint/a11y/noAutofocus: the dialog is there for this field
        autoFocus
        type="text"
        data-testid="bookmark-label-input"
        className="bookmark-label"
        placeholder={t("bookmarks.labelPlaceholder")}
        aria-label={t("bookmarks.labelPlaceholder")}
        value={label}
        onChange={(event) => setLabel(event.target.value)}
        onKeyDown={handleKeyDown}
      />
      <p className="u-body-note">{t("bookmarks.labelHint")}</p>
      <div className="bookmark-actions">
        <Button variant="text" size="md" data-testid="bookmark-cancel-btn" onClick={close}>
          {t("common.cancel")}
        </Button>
        <Button variant="primary" size="md" data-testid="bookmark-save-btn" busy={isSaving} onClick={save}>
          {t("common.save")}
        </Button>
      </div>
    </div>
  );
}
