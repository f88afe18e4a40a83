import { type ReactNode, useState } from "react";
import { useNavigate } from "react-router";
import type { HomeTab } from "#core/home/useHomeTabStore.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { AppHeader } from "./AppHeader.tsx";
import { ASKED_UPLOAD } from "./askedUpload.ts";
import { HeaderActions } from "./HeaderActions.tsx";
import "./topBar.css";
import { UserMenu } from "./user-menu/UserMenu.tsx";

interface AppTopBarProps {
  title?: string;
  /** Leads back to where the screen was opened from. */
  onBack?: () => void;
  /** Opens the upload dialog. Left out, the dialog opens at Home. */
  onOpenUpload?: () => void;
  /** The marked tab, or null for none. Left out, the bar has no tabs. */
  active?: HomeTab | null;
  onSwitch?: (tab: HomeTab) => void;
  /** The menu of the wide layout; the compact one shows a sheet. */
  renderUserMenuSurface: (close: () => void) => ReactNode;
}

/** The bar above Home and the screens that belong to it. */
export function AppTopBar({ title, onBack, onOpenUpload, active, onSwitch, renderUserMenuSurface }: AppTopBarProps) {
  const navigate = useNavigate();
  const compact = useCompact();
  const [menuOpen, setMenuOpen] = useState(false);
  const tabs = active !== undefined && onSwitch ? { active, onSwitch } : undefined;
  return (
    <>
      <AppHeader
        pageTitle={title}
        onBack={onBack}
        onLogo={() => navigate("/")}
        tabs={tabs}
        user={{ open: menuOpen, onToggle: () => setMenuOpen(!menuOpen) }}
        right={<HeaderActions onOpenUpload={onOpenUpload ?? (() => navigate("/", { state: ASKED_UPLOAD }))} />}
      />
      {menuOpen && (
        <div className="el-menu-mount">
          <UserMenu trigger="external" tabs={tabs} open={menuOpen} onOpenChange={setMenuOpen}>
            {!compact && renderUserMenuSurface(() => setMenuOpen(false))}
          </UserMenu>
        </div>
      )}
    </>
  );
}
