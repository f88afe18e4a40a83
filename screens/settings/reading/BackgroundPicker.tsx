import { useT } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { Theme } from "#core/reader/preferences/themeSchedule.ts";
import { ColorDots } from "#design/controls/ColorDots.tsx";
import { READER_BG_SWATCHES, TEXTURES, textureById } from "#design/foundations/appearance.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { SettingsField } from "#design/settings/SettingsField.tsx";
import { TextureNoneSwatch, TextureSwatch, TextureSwatches } from "#design/settings/TextureSwatches.tsx";
import type { DisplayScope } from "./displayScopes.ts";
import { ReadingPreviewBlock, useScopeSurface } from "./ReadingPreviewBlock.tsx";

/** The paper: its colour by day and by night, and its texture. */
export function BackgroundPicker({ scope }: { scope: DisplayScope }) {
  const t = useT();
  return (
    <SettingsField label={t("settings.reading.background")} stack="">
      <PaperColorRow scope={scope} theme="light" label={t("settings.reading.bgColorLight")} />
      <PaperColorRow scope={scope} theme="dark" label={t("settings.reading.bgColorDark")} />
      <TexturePicker scope={scope} />
      <ReadingPreviewBlock
        id="settings-reader-bg-preview"
        text={t("settings.reading.fontSizePreview")}
        surface={useScopeSurface(scope)}
        texture={scope.texture}
      />
    </SettingsField>
  );
}

function PaperColorRow({ scope, theme, label }: { scope: DisplayScope; theme: Theme; label: string }) {
  const shownTheme = usePaper() === "night" ? "dark" : "light";
  const color = scope.colors[theme];
  const testId = `settings-reader-bg-color-${theme}`;
  return (
    <ColorDots
      size={30}
      label={label}
      testIdPrefix={testId}
      options={READER_BG_SWATCHES[theme].map((color) => ({ key: color, color }))}
      selectedKey={color}
      readout={color ?? "—"}
      dim={theme !== shownTheme}
      resetTestId={`${testId}-reset`}
      onReset={color === null ? undefined : () => scope.change.setReaderBgColor(theme, null)}
      onSelect={(color) => scope.change.setReaderBgColor(theme, color)}
    />
  );
}

function TexturePicker({ scope }: { scope: DisplayScope }) {
  const t = useT();
  const { texture, change } = scope;
  const background = "var(--rp-bg, var(--paper-reader-tint))";
  const none = t("common.none");
  return (
    <div style={useScopeSurface(scope)}>
      <TextureSwatches label={t("settings.reading.texture")} name={textureById(texture)?.label ?? none}>
        <TextureNoneSwatch
          active={texture === null}
          bg={background}
          label={none}
          onClick={() => change.setReaderTexture(null)}
        />
        {TEXTURES.map(({ id, label }) => (
          <TextureSwatch
            key={id}
            texId={id}
            testId={`settings-reader-texture-${id}`}
            label={label}
            active={id === texture}
            bg={background}
            onClick={() => {
              clientLogger.info("[readerBg] texture clicked", { id, active: id === texture });
              change.setReaderTexture(id);
            }}
          />
        ))}
      </TextureSwatches>
    </div>
  );
}
