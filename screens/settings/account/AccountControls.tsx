import { useT } from "#core/base/locale/translate.ts";
import { localeLabel } from "#core/base/locale/uiLocales.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import { replayTour } from "#core/home/tour/tourState.ts";
import { userDisplayName, userEmail, userInitial } from "#core/home/userDisplay.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { AvatarInitial } from "#design/foundations/AvatarInitial.tsx";
import { Icon } from "#design/foundations/Icon.tsx";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { openLanguageSettings } from "../../common/addresses.ts";
import { DangerZone } from "./DangerZone.tsx";
import { NicknameRow } from "./NicknameRow.tsx";

/** Who is signed in, and what they can do about it. */
export function AccountControls({ onManageKeys }: { onManageKeys: () => void }) {
  return (
    <div data-testid="account-controls" className="account-controls" data-paper={usePaper()}>
      <AccountIdentity />
      <AccountActionList onManageKeys={onManageKeys} />
      <DangerZone />
    </div>
  );
}

function AccountIdentity() {
  const user = useAuthStore((state) => state.user);
  const email = userEmail(user);
  return (
    <div data-testid="account-identity" className="account-identity">
      <AvatarInitial initial={userInitial(user)} />
      <div className="account-identity-text">
        <NicknameRow name={userDisplayName(user)} />
        <p className="account-email">
          <span data-testid="settings-account-email">{email}</span>
          {user?.emailVerified && <VerifiedBadge />}
        </p>
      </div>
    </div>
  );
}

function VerifiedBadge() {
  const t = useT();
  return (
    <span data-testid="settings-account-verified" className="account-verified">
      <Icon name="check" size={12} />
      {t("settings.account.verified")}
    </span>
  );
}

function AccountActionList({ onManageKeys }: { onManageKeys: () => void }) {
  const t = useT();
  const locale = useLocaleStore((state) => state.locale);
  return (
    <div data-testid="settings-action-list" className="acct-list">
      <AccountActionRow
        icon="languages"
        label={t("settings.account.actionReadingLanguage")}
        value={localeLabel(locale)}
        onClick={openLanguageSettings}
      />
      <AccountActionRow icon="key-round" label={t("settings.account.manageKeys")} onClick={onManageKeys} />
      <AccountActionRow icon="compass" label={t("tour.replay")} testId="settings-tour-replay" onClick={replayTour} />
      <AccountActionRow
        icon="log-out"
        label={t("home.signOut")}
        instance="settings-signout"
        onClick={() => void useAuthStore.getState().logout()}
      />
    </div>
  );
}

interface AccountActionRowProps {
  icon: string;
  label: string;
  value?: string;
  testId?: string;
  instance?: string;
  onClick: () => void;
}

function AccountActionRow({
  icon,
  label,
  value,
  testId = "settings-action-row",
  instance,
  onClick,
}: AccountActionRowProps) {
  return (
    <button
      type="button"
      data-testid={testId}
      data-instance={instance}
      className="acct-row corvane-ia"
      onClick={onClick}
    >
      <Icon name={icon} size={16} />
      <span className="acct-row-label">{label}</span>
      {value && <span>{value}</span>}
      <Icon name="chevron-right" size={14} />
    </button>
  );
}
