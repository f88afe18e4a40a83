/*
 * A settings field to edit a palette: a row of dots chooses a place in it, and the picker below
 * changes the colour. The field is controlled throughout. Choosing, editing, adding and removing
 * are each reported, and the caller answers with new `colors`, `selected` and `current`.
 */
import { ColorDots } from "../controls/ColorDots.tsx";
import { Button } from "../foundations/Button.tsx";
import { Icon } from "../foundations/Icon.tsx";
import { usePaper } from "../foundations/PaperContext.ts";
import { SettingsField } from "../settings/SettingsField.tsx";
import { InkPicker } from "./InkPicker.tsx";

export interface InkPaletteFieldProps {
  colors: readonly string[];
  /** The place of the chosen colour in the palette. */
  selected: number;
  /**
   * The colour that the picker shows, as "#rrggbb". It is passed on as it is and not looked up in
   * `colors` by `selected`.
   */
  current: string;
  /**
   * When this or `canRemove` is false, its button isn't rendered at all, rather than being shown
   * as disabled.
   */
  canAdd: boolean;
  canRemove: boolean;
  labels: { label: string; hint: string; add: string; remove: string };
  sample: string;
  /**
   * Gets a place and not a colour. The dots use the index as a string key, so "2" comes back as 2,
   * and two places with the same colour can still be told apart.
   */
  onSelect: (index: number) => void;
  /**
   * Gets the new colour without its place, so the caller has to know which one is selected. It is
   * called on every step of a drag in the picker, not just at its end.
   */
  onEdit: (color: string) => void;
  onAdd: () => void;
  onRemove: () => void;
}

/** The inks that are at hand while reading with a pen. */
export function InkPaletteField({
  colors,
  selected,
  current,
  canAdd,
  canRemove,
  labels,
  sample,
  onSelect,
  onEdit,
  onAdd,
  onRemove,
}: InkPaletteFieldProps) {
  return (
    <div data-testid="ink-palette-field" className="u-contents">
      <SettingsField label={labels.label} stack="">
        <div className="ink-palette" data-paper={usePaper()}>
          <div className="ink-palette-row">
            <ColorDots
              size={30}
              testIdPrefix="ink-palette-color"
              options={colors.map((color, index) => ({ key: String(index), color }))}
              selectedKey={String(selected)}
              onSelect={(key) => onSelect(Number(key))}
            />
            {canAdd && (
              <button
                type="button"
                data-testid="ink-palette-add"
                className="ink-palette-add corvane-ia"
                title={labels.add}
                aria-label={labels.add}
                data-once=""
                onClick={onAdd}
              >
                <Icon name="plus" size={14} />
              </button>
            )}
          </div>
          <InkPicker ink={current} onColor={onEdit} sample={sample} hueLabel={labels.label} />
          <div className="ink-palette-foot">
            <p className="u-hint">{labels.hint}</p>
            {canRemove && (
              <Button variant="text" size="sm" data-testid="ink-palette-remove" data-once="" onClick={onRemove}>
                {labels.remove}
              </Button>
            )}
          </div>
        </div>
      </SettingsField>
    </div>
  );
}
