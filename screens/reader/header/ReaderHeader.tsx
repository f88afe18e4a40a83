import { useState } from "react";
import { useT } from "#core/base/locale/translate.ts";
import type { Theme } from "#core/reader/preferences/themeSchedule.ts";
import { PageIndicator, type PageIndicatorProps } from "#design/controls/PageIndicator.tsx";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { useDesktopAttr } from "#design/foundations/PlatformContext.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { FontSizeStepper } from "./FontSizeStepper.tsx";
import "./header.css";
import { ReaderDisplaySheet } from "./ReaderDisplaySheet.tsx";
import { ReaderHeaderIconButton } from "./ReaderHeaderIconButton.tsx";
import { ReaderUserMenuMount } from "./ReaderUserMenuMount.tsx";

export interface DisplayProps {
  fontSize: number;
  onFontSizeChange: (size: number) => void;
  theme: Theme;
  onThemeChange: (theme: Theme) => void;
}

interface PagerProps extends Pick<PageIndicatorProps, "currentPage" | "totalPages" | "onGoToPage"> {
  onPrevPage: () => void;
  onNextPage: () => void;
}

interface ReaderHeaderProps extends DisplayProps {
  bookTitle: string;
  bookLanguage?: string | null;
  onBack: () => void;
  pager: PagerProps;
}

export function ReaderHeader({ bookTitle, bookLanguage, onBack, pager, ...display }: ReaderHeaderProps) {
  const t = useT();
  const compact = useCompact();
  return (
    <div data-testid="reader-header">
      <header className="rh-bar" data-paper={usePaper()}>
        <div className="rh-inner">
          <div className="rh-lead">
            <ReaderHeaderIconButton
              icon="arrow-left"
              title={t("reader.backToShelf")}
              testId="reader-back-btn"
              onClick={onBack}
            />
            <span className="rh-title" title={bookTitle} lang={bookLanguage ?? undefined}>
              {bookTitle}
            </span>
          </div>
          {!compact && <ReaderPager {...pager} />}
          <div className="rh-actions">
            {compact ? <DisplayMenu {...display} /> : <DisplayControls {...display} />}
            {!compact && <ReaderUserMenuMount />}
          </div>
        </div>
      </header>
    </div>
  );
}

function ReaderPager({ onPrevPage, onNextPage, ...indicator }: PagerProps) {
  const t = useT();
  return (
    <div className="rh-pager" data-tight={useDesktopAttr()}>
      <ReaderHeaderIconButton
        icon="chevron-left"
        title={t("reader.prevPage")}
        testId="prev-page-btn"
        onClick={onPrevPage}
      />
      <PageIndicator testId="page-indicator" inputTestId="page-input" {...indicator} />
      <ReaderHeaderIconButton
        icon="chevron-right"
        title={t("reader.nextPage")}
        testId="next-page-btn"
        onClick={onNextPage}
      />
    </div>
  );
}

/** What one press on the light switch leads to. */
const THEME_TOGGLE_STEPS = {
  light: { icon: "moon", titleKey: "reader.nightMode", next: "dark" },
  dark: { icon: "sun", titleKey: "reader.lightMode", next: "light" },
} as const;

function DisplayControls({ fontSize, onFontSizeChange, theme, onThemeChange }: DisplayProps) {
  const t = useT();
  const { icon, titleKey, next } = THEME_TOGGLE_STEPS[theme];
  return (
    <>
      <FontSizeStepper fontSize={fontSize} onChange={onFontSizeChange} />
      <span className="rh-divider" />
      <ReaderHeaderIconButton
        icon={icon}
        title={t(titleKey)}
        testId="reader-theme-toggle"
        onClick={() => onThemeChange(next)}
      />
    </>
  );
}

/** The compact header keeps them in a sheet. */
function DisplayMenu(display: DisplayProps) {
  const t = useT();
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <ReaderHeaderIconButton
        icon="a-large-small"
        title={t("reader.display")}
        testId="reader-display-btn"
        active={isOpen}
        onClick={() => setOpen(!isOpen)}
      />
      {isOpen && <ReaderDisplaySheet {...display} close={() => setOpen(false)} />}
    </>
  );
}
