import { useT } from "#core/base/locale/translate.ts";
import { Button } from "#design/foundations/Button.tsx";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { UpdateIndicator } from "./UpdateIndicator.tsx";

/** What stands in the top bar before the user's name. */
export function HeaderActions({ onOpenUpload }: { onOpenUpload: () => void }) {
  const compact = useCompact();
  return (
    <>
      <UpdateIndicator />
      {!compact && <UploadButton onClick={onOpenUpload} />}
    </>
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
