import { type KeyboardEvent, useState } from "react";
import { changedText } from "#core/base/language/changedText.ts";
import { useT } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { Button } from "#design/foundations/Button.tsx";

/** The name that the program calls its reader by. */
export function NicknameRow({ name }: { name: string }) {
  const t = useT();
  /** Null while nothing is edited. */
  const [draft, setDraft] = useState<string | null>(null);
  const close = () => setDraft(null);

  const save = async () => {
    const wanted = changedText(draft ?? "", name);
    if (wanted !== null) {
      try {
        await useAuthStore.getState().updateNickname(wanted);
      } catch (error) {
        clientLogger.warn("[NicknameRow] not saved", error);
        return;
      }
    }
    close();
  };

  if (draft === null) {
    return (
      <div className="account-name-row">
        <span data-testid="settings-nickname-display" className="account-name">
          {name}
        </span>
        <Button variant="text" size="sm" data-testid="settings-nickname-edit" onClick={() => setDraft(name)}>
          {t("settings.account.editName")}
        </Button>
      </div>
    );
  }
  return (
    <div className="account-name-row">
      <input
        // biome-ignore lint/a11y/noAutofocus: the field takes the place of the button that was pressed
        autoFocus
        type="text"
        data-testid="settings-nickname-input"
        className="account-name-input"
        aria-label={t("home.editNickname")}
        placeholder={name}
        value={draft}
        onChange={(event) => setDraft(event.target.value)}
        onBlur={save}
        onKeyDown={(event: KeyboardEvent) => {
          if (event.key === "Enter" && !event.nativeEvent.isComposing) void save();
          if (event.key === "Escape") close();
        }}
      />
      <Button
        variant="text"
        size="sm"
        data-testid="settings-nickname-edit"
        // The field keeps the focus: leaving it would save first and turn this button into "Edit" under the pointer.
        onMouseDown={(event) => event.preventDefault()}
        onClick={save}
      >
        {t("settings.account.saveName")}
      </Button>
    </div>
  );
}
