/*
 * Draws one language of the font list: its name, facts about its font, a line of sample text and,
 * on request, the fonts it could have instead. The row stores nothing but whether the choices are
 * open. A picked font id goes up through onChange, and the new font comes back down as fontId,
 * from which the facts, the sample and the mark on the current choice are all derived.
 */
import { useState } from "react";
import { type LanguageOption, languageById } from "#core/base/language/languages.ts";
import { useT } from "#core/base/locale/translate.ts";
import { composeFontStack, type FontEntry, findFont, fontsForSubsets } from "#core/base/registry/fontLookup.ts";
import { TextSample } from "#design/controls/TextSample.tsx";
import { AvatarInitial } from "#design/foundations/AvatarInitial.tsx";
import { actionLabel } from "#design/foundations/actionLabel.ts";
import { Button } from "#design/foundations/Button.tsx";
import { Icon } from "#design/foundations/Icon.tsx";
import { flagAttr } from "#design/foundations/markup.ts";
import { ReadingPreviewBlock } from "./ReadingPreviewBlock.tsx";

interface FontRowProps {
  langId: string;
  fontId: string;
  fontSize: number;
  /**
   * Gets the font id alone: the parent has already bound the language to this callback, as it has
   * for onRemove.
   */
  onChange: (fontId: string) => void;
  onRemove: () => void;
}

/** The font of one language, and the others that could be. */
export function FontRow({ langId, fontId, fontSize, onChange, onRemove }: FontRowProps) {
  const t = useT();
  const [picking, setPicking] = useState(false);
  const language = languageById(langId);
  // This return has to stay below the hooks, which React needs in the same order on each render.
  // Past it, language is certain to be there for the name, the sample and the choices.
  if (!language) return null;
  // An id that no font answers to doesn't break the row: the facts are left out, the sample is
  // drawn without a family of its own, and none of the choices is marked as current. The reader
  // can still pick another font or remove the language.
  const font = findFont(fontId);
  return (
    <div data-testid={`settings-font-row-${langId}`} className="font-row">
      <div className="font-row-head">
        <AvatarInitial initial={langId.slice(0, 2).toUpperCase()} />
        <div className="font-row-text">
          <span className="font-row-language">{language.displayName}</span>
          {font && <FontFacts font={font} />}
        </div>
        <Button
          variant="text"
          size="sm"
          data-testid={`settings-font-select-${langId}`}
          data-value={font?.id}
          data-picking={flagAttr(picking)}
          aria-expanded={picking}
          aria-label={actionLabel(t("settings.reading.changeFont"), language.displayName)}
          onClick={() => setPicking(!picking)}
        >
          {t("settings.reading.changeFont")} ▾
        </Button>
        <button
          type="button"
          data-testid={`settings-font-remove-${langId}`}
          className="font-row-remove corvane-ia corvane-hit"
          aria-label={actionLabel(t("settings.reading.removeLanguage"), language.displayName)}
          title={t("settings.reading.removeLanguage")}
          onClick={onRemove}
        >
          <Icon name="x" size={14} />
        </button>
      </div>
      <ReadingPreviewBlock variant="line" text={language.sample} language={langId} font={font} fontSize={fontSize} />
      {picking && (
        <FontChoices
          language={language}
          current={font}
          onPick={(id) => {
            onChange(id);
            // The choices close after a pick; the button in the head opens them again.
            setPicking(false);
          }}
        />
      )}
    </div>
  );
}

function FontFacts({ font }: { font: FontEntry }) {
  const t = useT();
  // Takes the second family of the font stack, the one after the font itself. A stack of "First",
  // "Second", serif is split at its commas, and the middle part loses its quotes and spaces to
  // become Second. A stack with a single family gives an empty name instead of an error. A family
  // name with a comma in it would be cut in two.
  const family = composeFontStack(font).split(",")[1]?.replaceAll('"', "").trim() ?? "";
  return (
    <span className="font-row-facts">
      {font.displayName} <span className="u-tag">{font.license}</span>
      <span className="font-row-fallback">{t("settings.reading.fontFallback", { family })}</span>
    </span>
  );
}

interface FontChoicesProps {
  language: LanguageOption;
  current: FontEntry | null;
  onPick: (fontId: string) => void;
}

/**
 * Offers the fonts that the lookup returns for the language's subsets, each drawn with the
 * language's own sample so that they can be compared. When current is null, no font id equals it,
 * so no button counts as pressed.
 */
function FontChoices({ language, current, onPick }: FontChoicesProps) {
  const t = useT();
  return (
    <div className="font-choices">
      <p className="u-hint">{t("settings.reading.pickFontHint", { language: language.displayName })}</p>
      {fontsForSubsets(language.subsets).map((font) => (
        <button
          key={font.id}
          type="button"
          data-testid={`settings-font-option-${language.id}-${font.id}`}
          className="font-choice corvane-ia"
          data-current={flagAttr(font.id === current?.id)}
          aria-pressed={font.id === current?.id}
          onClick={() => onPick(font.id)}
        >
          <TextSample text={language.sample} language={language.id} fontFamily={composeFontStack(font)} />
          <span className="font-choice-name">{font.displayName}</span>
          <span className="u-hint">{t("settings.reading.fontOriginBundled")}</span>
        </button>
      ))}
    </div>
  );
}
