import { useEffect, useState } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { Icon } from "#design/foundations/Icon.tsx";
import { useLatest } from "#design/interaction/useLatest.ts";
import "./upload.css";

interface DropVeilProps {
  onFile: (file: File) => void;
  /** Takes files without saying so, where something else does. */
  quiet?: boolean;
}

const carriesFiles = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes("Files") === true;

/** Takes a file dropped anywhere on the window, and says so while one is above it. */
export function DropVeil({ onFile, quiet }: DropVeilProps) {
  const t = useT();
  const [active, setActive] = useState(false);
  const latest = useLatest(onFile);

  useEffect(() => {
    const handleDrag = (event: DragEvent) => {
      if (!carriesFiles(event)) return;
      event.preventDefault();
      setActive(true);
    };
    const handleLeave = (event: DragEvent) => {
      // Leaving an element for another one of the page names it.
      if (event.relatedTarget === null) setActive(false);
    };
    const handleDrop = (event: DragEvent) => {
      setActive(false);
      if (!carriesFiles(event)) return;
      event.preventDefault();
      const file = event.dataTransfer?.files[0];
      if (file) latest.current(file);
    };
    window.addEventListener("dragenter", handleDrag);
    window.addEventListener("dragover", handleDrag);
    window.addEventListener("dragleave", handleLeave);
    window.addEventListener("drop", handleDrop);
    return () => {
      window.removeEventListener("dragenter", handleDrag);
      window.removeEventListener("dragover", handleDrag);
      window.removeEventListener("dragleave", handleLeave);
      window.removeEventListener("drop", handleDrop);
    };
  }, [latest]);

  if (!active || quiet) return null;
  return (
    <div data-testid="drop-veil" className="drop-veil">
      <p className="drop-veil-text">
        <Icon name="upload" size={22} />
        {t("upload.dropHere")}
      </p>
    </div>
  );
}
