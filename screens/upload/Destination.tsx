import { useDesktopT } from "#core/base/locale/translate.ts";
import { thisComputerLabelKey } from "#core/home/thisComputer.ts";
import { Icon } from "#design/foundations/Icon.tsx";
import { flagAttr } from "#design/foundations/markup.ts";

interface DestinationProps {
  localOnly: boolean;
  onChange: (localOnly: boolean) => void;
  /** An upload is under way, so that the place can't be changed. */
  locked: boolean;
}

/** Where the book is to be kept. */
export function Destination({ localOnly, onChange, locked }: DestinationProps) {
  const t = useDesktopT();
  const places = [
    { kind: "local", icon: "hard-drive", label: t(thisComputerLabelKey()), note: t("upload.dest.localNote") },
    { kind: "cloud", icon: "cloud", label: t("upload.dest.cloudLabel"), note: t("upload.dest.cloudNoteUnknown") },
  ];
  return (
    <fieldset className="um-dests" disabled={locked}>
      <legend className="u-label-sm">{t("upload.dest.title")}</legend>
      {places.map(({ kind, icon, label, note }) => {
        const isLocal = kind === "local";
        const chosen = isLocal === localOnly;
        return (
          <button
            key={kind}
            type="button"
            data-testid={`upload-dest-${kind}`}
            className="um-dest corvane-ia"
            data-kind={kind}
            data-on={flagAttr(chosen)}
            aria-pressed={chosen}
            onClick={() => onChange(isLocal)}
          >
            <Icon name={icon} size={16} />
            <span className="um-dest-text">
              <span className="um-dest-label">{label}</span>
              <span className="um-dest-note">{note}</span>
            </span>
          </button>
        );
      })}
    </fieldset>
  );
}
