import type { ReactNode } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { userDisplayName, userInitial } from "#core/home/userDisplay.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { AvatarInitial } from "#design/foundations/AvatarInitial.tsx";
import { BrandStrip } from "#design/foundations/BrandStrip.tsx";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { flagAttr } from "#design/foundations/markup.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { RoundIconButton } from "#design/foundations/RoundIconButton.tsx";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { HomeTabs, type HomeTabsProps } from "./HomeTabs.tsx";

interface AppHeaderProps {
  left?: ReactNode;
  center?: ReactNode;
  right?: ReactNode;
  tabs?: HomeTabsProps;
  user?: { open: boolean; onToggle: () => void };
  logoSrc?: string;
  onLogo?: () => void;
  onBack?: () => void;
  /** The screen's title for the compact layout, which has no tabs to say where one is. */
  pageTitle?: string;
}

export function AppHeader({
  left,
  center,
  right,
  tabs,
  user,
  logoSrc = "/logo-icon.png",
  onLogo,
  onBack,
  pageTitle,
}: AppHeaderProps) {
  const t = useT();
  const compact = useCompact();
  return (
    <header
      data-testid="app-header"
      className="app-header app-header--shelf"
      data-paper={usePaper() ?? "light"}
      data-mobile={flagAttr(compact)}
      data-size={compact ? "phone" : undefined}
    >
      <div className="app-header-left">
        {onBack && (
          <RoundIconButton
            testId="app-header-back"
            iconUrl={iconUrlFor("arrow-left")}
            title={t("common.back")}
            ariaLabel={t("common.back")}
            onClick={onBack}
          />
        )}
        <BrandStrip logoSrc={logoSrc} compact={compact} onLogo={onLogo} />
        {tabs && !compact && <HomeTabs {...tabs} />}
        {compact && pageTitle && (
          <span data-testid="home-header-title" className="app-header-title">
            {pageTitle}
          </span>
        )}
        {left}
      </div>
      {center}
      <div data-testid="app-header-actions" className="app-header-actions">
        {right}
        {user && (compact ? <CompactUserButton {...user} /> : <HeaderUserButton {...user} />)}
      </div>
    </header>
  );
}

interface UserButtonProps {
  open: boolean;
  onToggle: () => void;
}

function HeaderUserButton({ open, onToggle }: UserButtonProps) {
  const user = useAuthStore((state) => state.user);
  const name = userDisplayName(user);
  return (
    <button
      type="button"
      data-testid="user-menu-btn"
      data-menu-trigger=""
      className="app-header-user corvane-ia"
      title={name}
      aria-haspopup="menu"
      aria-expanded={open}
      onClick={onToggle}
    >
      <AvatarInitial initial={userInitial(user)} variant="shelf" />
      <span className="app-header-user-name">{name}</span>
      <span aria-hidden="true">▾</span>
    </button>
  );
}

/** Readers who need large letters get the compact layout: they too want to sign out. */
function CompactUserButton({ onToggle }: UserButtonProps) {
  const name = userDisplayName(useAuthStore((state) => state.user));
  return (
    <RoundIconButton
      testId="user-sheet-btn"
      size="touch"
      menuTrigger
      iconUrl={iconUrlFor("circle-user-round")}
      title={name}
      ariaLabel={name}
      onClick={onToggle}
    />
  );
}
