import { useNavigate } from "react-router";
import { useDesktopT, useT } from "#core/base/locale/translate.ts";
import { HeaderIconButton } from "#design/controls/HeaderIconButton.tsx";
import { Button } from "#design/foundations/Button.tsx";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { UpdateIndicator } from "./UpdateIndicator.tsx";

/** What stands in the top bar before the user's name. */
export function HeaderActions({ onOpenUpload }: { onOpenUpload: () => void }) {
  const compact = useCompact();
  return (
    <>
      <VoicesButton />
      <UpdateIndicator />
      {!compact && <UploadButton onClick={onOpenUpload} />}
    </>
  );
}

function VoicesButton() {
  const t = useDesktopT();
  const navigate = useNavigate();
  return (
    <HeaderIconButton
      testId="nav-voices"
      iconUrl={iconUrlFor("audio-lines")}
      title={t("tts.nav.voices")}
      onClick={() => navigate("/voices")}
    />
  );
}

function UploadButton({ onClick }: { onClick: () => void }) {
  const t = useT();
  return (
    <div className="app-header-upload-mount">
      <Button variant="ink" size="ink" data-testid="home-upload-btn" data-tour-target="upload-btn" onClick={onClick}>
        {t("home.uploadBook")}
      </Button>
    </div>
  );
}
