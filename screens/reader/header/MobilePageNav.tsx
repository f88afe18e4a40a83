import { type Ref, useRef } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { iconCssUrl } from "#design/foundations/icons.ts";
import { cssVars } from "#design/foundations/markup.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { turnToNextPage, turnToPrevPage } from "../turns/turnPage.ts";
import { CurrentPageIndicator } from "./CurrentPageIndicator.tsx";
import { useSoftKeyboardOpen } from "./useSoftKeyboardOpen.ts";

/** The page bar below the page; the compact header has no room for it. */
export function MobilePageNav() {
  const bar = useRef<HTMLElement>(null);
  const isCovered = useSoftKeyboardOpen(bar);
  return !isCovered && <PageBar ref={bar} />;
}

function PageBar({ ref }: { ref: Ref<HTMLElement> }) {
  const t = useT();
  return (
    <nav ref={ref} className="mpn" data-testid="mobile-page-nav" data-paper={usePaper() ?? "light"}>
      <TurnButton
        testId="prev-page-btn-mobile"
        icon="chevron-left"
        label={t("reader.prevPage")}
        onClick={turnToPrevPage}
      />
      <div className="mpn-indicator">
        <CurrentPageIndicator variant="nav" testId="page-indicator-mobile" inputTestId="page-input-mobile" />
      </div>
      <TurnButton
        testId="next-page-btn-mobile"
        icon="chevron-right"
        label={t("reader.nextPage")}
        onClick={turnToNextPage}
      />
    </nav>
  );
}

interface TurnButtonProps {
  testId: string;
  icon: string;
  label: string;
  onClick: () => void;
}

function TurnButton({ testId, icon, label, onClick }: TurnButtonProps) {
  return (
    <button
      type="button"
      data-testid={testId}
      className="mpn-btn corvane-ia"
      title={label}
      aria-label={label}
      style={cssVars({ "--mpn-icon": iconCssUrl(icon) })}
      onClick={onClick}
    />
  );
}
