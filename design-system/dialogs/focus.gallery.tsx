/*
 * Opens a ModalShell from a button, with a choice of language and a footer inside, so that there
 * are several stops for the focus. The shell is mounted only while open is true, so each opening
 * starts it afresh.
 */
import { useState } from "react";
import { Button } from "../foundations/Button.tsx";
import { Specimen } from "../gallery/Specimen.tsx";
import { SettingsControls } from "../settings/SettingsControls.tsx";
import { DialogFooter } from "./DialogFooter.tsx";
import { DialogPlate } from "./DialogPlate.tsx";
import { ModalShell } from "./ModalShell.tsx";

const LANGUAGES = [
  { id: "de", name: "Deutsch" },
  { id: "ko", name: "한국어" },
];

/** A dialog to walk through with the keyboard. */
export default function Focus() {
  const [open, setOpen] = useState(false);
  // Kept outside the dialog, so the choice survives closing and opening it again.
  const [language, setLanguage] = useState("de");
  // Serves the scrim, Escape and both footer buttons; Rename closes just as Cancel does and
  // changes no name.
  const close = () => setOpen(false);
  return (
    <Specimen name="Focus in a dialog">
      <Button variant="outline" data-testid="open-modal" onClick={() => setOpen(true)}>
        Open a dialog
      </Button>
      {open && (
        <ModalShell onDismiss={close}>
          <div className="gallery-dialog">
            <DialogPlate compact title="Rename the book" />
            <div style={{ padding: 20 }}>
              <SettingsControls
                label="Language"
                testId="dialog-language"
                options={LANGUAGES}
                value={language}
                onChange={setLanguage}
              />
            </div>
            <DialogFooter cancelLabel="Cancel" onCancel={close} ctaLabel="Rename" onCta={close} />
          </div>
        </ModalShell>
      )}
    </Specimen>
  );
}
