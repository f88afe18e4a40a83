import type { ReactNode } from "react";
import type { HomeTab } from "#core/home/useHomeTabStore.ts";
import { userDisplayName, userInitial } from "#core/home/userDisplay.ts";
import { useT } from "#core/locale/translate.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { AvatarInitial } from "#design/AvatarInitial.tsx";
import { BrandStrip } from "#design/BrandStrip.tsx";
import { iconUrlFor } from "#design/icons.ts";
import { flagAttr } from "#design/markup.ts";
import { usePaper } from "#design/PaperContext.ts";
import { RoundIconButton } from "#design/RoundIconButton.tsx";
import { useCompact } from "#design/sizeClass.ts";
import { HomeTabs } from "./HomeTabs.tsx";

interface AppHeaderProps {
  left?: ReactNode;
  center?: ReactNode;
  right?: ReactNode;
  tabs?: { active: HomeTab | null; onSwitch: (tab: HomeTab) => void };
  user?: { open: boolean; onToggle: () => void };
  logoSrc?: string;
  onLogo?: () => void;
  onBack?: () => void;
  /** For the compact layout, which has no tabs to say where one is. */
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
  return (
    <button
      type="button"
      data-testid="user-menu-btn"
      data-menu-trigger=""
      className="app-header-user corvane-ia"
      aria-haspopup="menu"
      aria-expanded={open}
      onClick={onToggle}
    >
      <AvatarInitial initial={userInitial(user)} variant="shelf" />
      <span className="app-header-user-name">{userDisplayName(user)}</span>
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
