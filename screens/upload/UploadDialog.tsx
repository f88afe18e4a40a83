import { useEffect, useRef } from "react";
import { useT } from "#core/base/locale/translate.ts";
import type { OcrProgress } from "#core/base/registry/platform.ts";
import { ACCEPT_ATTRIBUTE, SUPPORTED_FORMAT_LABEL } from "#core/text/import/fileTypes.ts";
import { ocrProgressLabel, ocrProgressPct } from "#core/text/upload/ocrProgress.ts";
import { DialogFooter } from "#design/dialogs/DialogFooter.tsx";
import { DialogPlate } from "#design/dialogs/DialogPlate.tsx";
import { ModalShell } from "#design/dialogs/ModalShell.tsx";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { activateOnEnterOrSpace } from "#design/interaction/activateOnEnterOrSpace.ts";
import { DropSurface, type DropSurfaceProps } from "#design/interaction/DropSurface.tsx";
import { useDelayedValue } from "#design/interaction/useDelayedValue.ts";
import { DropEmpty, DropPicked } from "#design/upload/DropContent.tsx";
import { UploadModal, UploadModalBody } from "#design/upload/UploadModal.tsx";
import { UploadNotices } from "#design/upload/UploadNotices.tsx";
import { UploadProgress } from "#design/upload/UploadProgress.tsx";
import { Destination } from "./Destination.tsx";
import { DropVeil } from "./DropVeil.tsx";
import { fileSizeLabel } from "./fileSizeLabel.ts";
import "./upload.css";
import { useUploadDialog } from "./useUploadDialog.ts";

/** Most books are stored sooner, and what lies behind the dialog is drawn anew with each change of it. */
const SHORT_UPLOAD_MS = 150;

interface UploadDialogProps {
  file?: File;
  onClose: () => void;
  onSuccess: (result: { bookId: string }) => void;
}

export function UploadDialog({ file, onClose, onSuccess }: UploadDialogProps) {
  const t = useT();
  const compact = useCompact();
  const dialog = useUploadDialog({ file, onSuccess });
  const { uploading, selectedFile, error, duplicate } = dialog;
  const showsUpload = useDelayedValue(uploading || null, SHORT_UPLOAD_MS).value !== null;
  const cta = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    // What was pressed last is gone by now, and Enter goes on.
    if (selectedFile && !uploading) cta.current?.focus({ preventScroll: true });
  }, [selectedFile, uploading]);
  // Closing the dialog would only hide a running upload.
  const onDismiss = uploading ? undefined : onClose;
  return (
    // Whoever has picked a file is about to open the book.
    <ModalShell scrim="upload" clear={selectedFile !== null} dock={compact ? "sheet" : undefined} onDismiss={onDismiss}>
      <UploadModal
        testId="upload-modal"
        tourKey="upload"
        visible={dialog.visible}
        compact={compact}
        onDismiss={onDismiss}
      >
        <DialogPlate
          kicker={t("upload.kicker")}
          title={t("upload.title")}
          tab={SUPPORTED_FORMAT_LABEL}
          edge={compact ? "sheet" : "modal"}
          compact={compact}
        />
        <UploadModalBody>
          <DropZone {...dialog} uploading={showsUpload} />
          {error && <UploadNotices tone="error" instance="upload-error" label={error} />}
          {duplicate && <UploadNotices tone="warn" instance="upload-duplicate-warning" label={duplicate} />}
          <Destination localOnly={dialog.localOnly} onChange={dialog.setLocalOnly} locked={showsUpload} />
        </UploadModalBody>
        {showsUpload ? (
          <DialogFooter
            compact={compact}
            cancelLabel={dialog.isReading ? t("common.cancel") : undefined}
            onCancel={dialog.cancelUpload}
          >
            <UploadProgressFooter pct={dialog.uploadProgress} ocr={dialog.ocrProgress} />
          </DialogFooter>
        ) : (
          <DialogFooter
            compact={compact}
            cancelLabel={t("common.cancel")}
            onCancel={onDismiss}
            ctaLabel={selectedFile ? t("upload.startReading") : undefined}
            onCta={dialog.handleUpload}
            ctaRef={cta}
          />
        )}
      </UploadModal>
      {!uploading && <DropVeil onFile={dialog.handleWindowDrop} quiet />}
    </ModalShell>
  );
}

function DropZone(dialog: ReturnType<typeof useUploadDialog>) {
  const t = useT();
  const { fileInputRef, selectedFile, handleDrag, handleDrop } = dialog;
  const surface = useRef<HTMLDivElement>(null);
  const browse = () => fileInputRef.current?.click();
  const picker: DropSurfaceProps = {
    role: "button",
    tabIndex: 0,
    active: dialog.dragActive,
    onDragEnter: handleDrag,
    onDragOver: handleDrag,
    onDragLeave: handleDrag,
    onDrop: handleDrop,
    onClick: browse,
    onKeyDown: activateOnEnterOrSpace(browse),
  };
  return (
    <>
      <input
        ref={fileInputRef}
        type="file"
        hidden
        data-testid="upload-file-input"
        accept={ACCEPT_ATTRIBUTE}
        onChange={dialog.handleFileSelect}
      />
      <DropSurface ref={surface} {...(selectedFile ? { file: true, tabIndex: -1 } : picker)}>
        {selectedFile ? (
          <DropPicked
            name={selectedFile.name}
            sizeLabel={fileSizeLabel(selectedFile.size)}
            changeLabel={t("upload.changeFile")}
            onClear={() => {
              surface.current?.focus();
              dialog.setSelectedFile(null);
            }}
            locked={dialog.uploading}
          />
        ) : (
          <DropEmpty prompt={t("upload.dropHere")} hint={t("upload.orBrowse")} />
        )}
      </DropSurface>
    </>
  );
}

function UploadProgressFooter({ pct, ocr }: { pct: number; ocr: OcrProgress | null }) {
  const t = useT();
  const warning = t("upload.doNotLeave");
  if (ocr) {
    return (
      <UploadProgress
        instance="upload-ocr-progress"
        percent={ocrProgressPct(ocr)}
        label={ocrProgressLabel(ocr, t)}
        warning={warning}
      />
    );
  }
  const label = t("upload.uploading");
  return <UploadProgress percent={pct} label={pct > 0 ? `${label} ${pct}%` : label} warning={warning} />;
}
