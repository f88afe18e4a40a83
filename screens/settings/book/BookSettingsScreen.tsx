import type { KeyboardEvent } from "react";
import { Link, useNavigate, useParams } from "react-router";
import { useDesktopT, useT } from "#core/base/locale/translate.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import { useBookMetadata } from "#core/home/bookMetadata.ts";
import { useBookPrefsLoad, useBookPrefsStore } from "#core/reader/preferences/useBookPrefsStore.ts";
import { BookSettingsError, BookSettingsSkeleton } from "#design/book-settings/BookSettingsStates.tsx";
import { ScopeBanner } from "#design/dialogs/ScopeBanner.tsx";
import { BrandStrip } from "#design/foundations/BrandStrip.tsx";
import { PageShell } from "#design/pages/PageShell.tsx";
import { SettingsTitleBar } from "#design/settings/SettingsHeader.tsx";
import { BookReadingSection } from "../reading/BookReadingSection.tsx";
import { SectionHeader } from "../SectionHeader.tsx";
import { BookHeroEditor } from "./BookHeroEditor.tsx";
import { BookMetadataFields } from "./BookMetadataFields.tsx";
import "./bookSettings.css";
import { type SaveEdit, useSaveEdit } from "./useBookFields.ts";

export function BookSettingsRoute() {
  const { bookId = "" } = useParams();
  // What was typed for one book must not reach the next.
  return <BookSettingsScreen key={bookId} bookId={bookId} />;
}

/** One book: what it is called, and how it is shown. */
function BookSettingsScreen({ bookId }: { bookId: string }) {
  const t = useT();
  const navigate = useNavigate();
  useBookPrefsLoad(bookId);
  const { book, status, applyEdit } = useBookMetadata(bookId);
  const save = useSaveEdit(applyEdit);
  return (
    <PageShell testId="book-settings" column clipClass="u-abs-fill">
      <div className="bsc" data-book-id={bookId}>
        <div className="bsc-brand">
          <BrandStrip size="xs" showBeta={false} onLogo={() => navigate("/")} />
        </div>
        <SettingsTitleBar
          title={t("settings.book.title")}
          backLabel={t("common.back")}
          onBack={() => (history.state?.idx > 0 ? navigate(-1) : navigate("/"))}
        />
        <main className="bsc-main" onKeyDown={leaveFieldOnEnter}>
          {book ? (
            <BookSettingsBody book={book} save={save} />
          ) : status === "error" ? (
            <BookSettingsError message={t("reader.loadFailed")} />
          ) : (
            <BookSettingsSkeleton />
          )}
        </main>
      </div>
    </PageShell>
  );
}

/** A field is saved when it is left. */
function leaveFieldOnEnter({ key, target, nativeEvent }: KeyboardEvent) {
  const isText = target instanceof HTMLInputElement && target.type === "text";
  if (isText && key === "Enter" && !nativeEvent.isComposing) target.blur();
}

function BookSettingsBody({ book, save }: { book: Book; save: SaveEdit }) {
  const t = useT();
  const desktopT = useDesktopT();
  return (
    <>
      <BookScopeBanner book={book} />
      <BookHeroEditor book={book} save={save} />
      <section>
        <SectionHeader
          eyebrow={t("settings.book.metadata")}
          title={t("settings.book.metadata")}
          description={t("settings.book.description")}
        />
        <BookMetadataFields book={book} save={save} />
        <p className="u-hint">{desktopT("settings.book.fieldNote")}</p>
      </section>
      <BookReadingSection bookId={book.id} language={book.language} />
      <GlobalNote />
    </>
  );
}

function BookScopeBanner({ book: { title, language } }: { book: Book }) {
  const t = useT();
  const { prefs, clear } = useBookPrefsStore();
  const reset = {
    label: t("settings.bookScope.reset"),
    onClick: () => void clear(),
    testId: "settings-book-scope-reset",
  };
  return (
    <div data-testid="book-scope-banner">
      <ScopeBanner
        testId="settings-book-scope-banner"
        label={t("settings.bookScope.label")}
        title={title}
        language={language}
        titleTestId="settings-book-scope-title"
        action={Object.keys(prefs).length > 0 ? reset : undefined}
      />
    </div>
  );
}

function GlobalNote() {
  const desktopT = useDesktopT();
  const writesWideStops = useLocaleStore(({ locale }) => /^(zh|ja)/.test(locale));
  return (
    <p className="u-body-note">
      {desktopT("settings.book.globalNote")}{" "}
      <Link className="bsc-link" to="/settings#reading">
        {desktopT("settings.book.globalNoteLink")}
      </Link>
      {writesWideStops ? "。" : "."}
    </p>
  );
}
