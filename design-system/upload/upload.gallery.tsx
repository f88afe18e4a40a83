/*
 * Gallery page that puts the upload parts together as dialogs would: a surface without a file, one
 * with a picked file and notices, and a sheet whose upload is running. Plate, body and footer are
 * stacked as children of the card, and every state is set by fixed props, so nothing changes when
 * it is used. A last specimen shows the progress bar and the meter on their own.
 */
import { DialogFooter } from "../dialogs/DialogFooter.tsx";
import { DialogPlate } from "../dialogs/DialogPlate.tsx";
import { ModalShell } from "../dialogs/ModalShell.tsx";
import { Specimen } from "../gallery/Specimen.tsx";
import { SAMPLES } from "../gallery/samples.ts";
import { DropSurface } from "../interaction/DropSurface.tsx";
import { DropEmpty, DropPicked } from "./DropContent.tsx";
import { UploadModal, UploadModalBody } from "./UploadModal.tsx";
import { UploadNotices } from "./UploadNotices.tsx";
import { Meter, UploadProgress } from "./UploadProgress.tsx";

/**
 * Gives the buttons a handler to call, as the specimens have no state that a press could change.
 */
const nothing = () => {};

/**
 * The parts don't know of each other, so each specimen has to set matching props itself: the
 * running upload locks the picked file and also puts the progress into the footer in place of a
 * call to action. The titles stand in braces because a JSX attribute in plain quotes would show \n
 * as two characters instead of breaking the line. Long names and several scripts show how the text
 * wraps.
 */
export default function Upload() {
  return (
    <>
      <Specimen name="UploadModal">
        <div className="gallery-modal">
          <UploadModal visible testId="gallery-upload">
            <DialogPlate kicker="New book" title={"Add to\nyour shelf"} tab="This computer" edge="modal" />
            <UploadModalBody>
              <DropSurface>
                <DropEmpty prompt="Drop your file here" hint="or click to browse · max 100 MB" />
              </DropSurface>
            </UploadModalBody>
            <DialogFooter cancelLabel="Cancel" onCancel={nothing} ctaLabel="Add book" ready={false} />
          </UploadModal>
        </div>
        <div className="gallery-modal">
          <UploadModal visible>
            <DialogPlate kicker="Neues Buch" title={"Ins Regal\nstellen"} tab="Cloud" edge="modal" />
            <UploadModalBody>
              <DropSurface file>
                <DropPicked
                  name={`${SAMPLES.de}-und-andere-Geschichten-aus-alter-Zeit.epub`}
                  sizeLabel="2.4 MB"
                  changeLabel="Datei wechseln"
                  onClear={nothing}
                />
              </DropSurface>
              <UploadNotices tone="warn" label="Dieses Buch steht schon in deinem Regal." />
              <UploadNotices tone="error" label="Die Datei konnte nicht gelesen werden." />
            </UploadModalBody>
            <DialogFooter cancelLabel="Abbrechen" onCancel={nothing} ctaLabel="Hinzufügen" onCta={nothing} />
          </UploadModal>
        </div>
      </Specimen>
      <Specimen name="As a sheet">
        <div className="gallery-phone">
          <ModalShell dock="sheet">
            <UploadModal visible compact onDismiss={nothing}>
              <DialogPlate compact kicker="Новая книга" title={"Добавить\nна полку"} edge="sheet" />
              <UploadModalBody>
                <DropSurface file>
                  <DropPicked name="红楼梦.txt" sizeLabel="840 KB" changeLabel="更换文件" onClear={nothing} locked />
                </DropSurface>
              </UploadModalBody>
              <DialogFooter compact cancelLabel="Abbrechen" onCancel={nothing}>
                <UploadProgress
                  label="Uploading... 45%"
                  warning="Stay on this screen until it finishes."
                  percent={45}
                />
              </DialogFooter>
            </UploadModal>
          </ModalShell>
        </div>
      </Specimen>
      <Specimen name="UploadProgress, Meter" flow="column">
        <UploadProgress label="Uploading..." percent={0} />
        <UploadProgress
          label="Recognizing text · 12 / 340 pages done"
          warning="Stay on this screen until it finishes."
          percent={30}
        />
        <Meter percent={30} />
      </Specimen>
    </>
  );
}
