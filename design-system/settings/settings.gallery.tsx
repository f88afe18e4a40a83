/*
 * Shows the settings components with sample data in the gallery, one specimen per component or
 * family of components. Small wrappers hold the state that the controlled components expect from
 * an owner, so selects, textures and the speed slider respond to input here. Actions with no
 * meaning in a gallery share one empty handler.
 */
import { useState } from "react";
import { READER_BG_SWATCHES, TEXTURES } from "../foundations/appearance.ts";
import { Icon } from "../foundations/Icon.tsx";
import { iconUrlFor } from "../foundations/icons.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { Specimen } from "../gallery/Specimen.tsx";
import { SAMPLES } from "../gallery/samples.ts";
import { ReadingPreview } from "./ReadingPreview.tsx";
import { SettingsControls } from "./SettingsControls.tsx";
import { SettingsField } from "./SettingsField.tsx";
import { SettingsTitleBar } from "./SettingsHeader.tsx";
import { SettingsMicro } from "./SettingsMicro.tsx";
import { SettingsNav, SettingsNavItem } from "./SettingsNav.tsx";
import { SettingsSkeleton } from "./SettingsSkeleton.tsx";
import { SwatchLegend } from "./SwatchLegend.tsx";
import { TextureNoneSwatch, TextureSwatch, TextureSwatches } from "./TextureSwatches.tsx";
import { VoiceDefaults } from "./VoiceDefaults.tsx";

/**
 * Fills the required callbacks. Controls wired to it can be pressed, but nothing on the page
 * changes.
 */
const nothing = () => {};

/**
 * The last entry joins two copies of the German sample text, which shows how the trigger and the
 * list cope with a name far longer than the others.
 */
const LANGUAGES = [
  { id: "de", name: "Deutsch" },
  { id: "ja", name: "日本語" },
  { id: "long", name: `${SAMPLES.de} ${SAMPLES.de}` },
];

/**
 * Sizes are plain display text and are not parsed or added up anywhere.
 */
const VOICES = [
  { lang: "Deutsch", voice: "Thorsten", size: "63 MB" },
  { lang: "Français", voice: "Siwis", size: "61 MB" },
];

/**
 * Without a variant the select gets the test id `select-filled`, the component's own default look
 * and no save button, because `variant && "Save"` is then undefined. With "outline" it becomes
 * `select-outline` and the button appears.
 */
function Select({ variant }: { variant?: "outline" }) {
  // Starts on an id from `LANGUAGES`. Each rendered select has its own state, so changing one
  // leaves the other alone.
  const [value, setValue] = useState("de");
  return (
    <div style={{ width: 260 }}>
      <SettingsControls
        label="Language of the book"
        hint="The page and the dictionary follow it."
        value={value}
        onChange={setValue}
        options={LANGUAGES}
        testId={`select-${variant ?? "filled"}`}
        variant={variant}
        saveLabel={variant && "Save"}
        onSave={nothing}
      />
    </div>
  );
}

/**
 * Ties the texture grid to the preview through one state: a press on a swatch changes the pressed
 * swatch, the name under the grid and the preview in the same render.
 */
function Appearance() {
  const paper = usePaper();
  // Null stands for no texture. It matches no entry of `TEXTURES`, so the name falls back to
  // "None" and the none swatch is the active one. An id that is missing from `TEXTURES` would also
  // read "None", but with no swatch active.
  const [texture, setTexture] = useState<string | null>("laid");
  // Only the night paper takes the dark set; every other paper takes the light one. The index
  // picks the third swatch, so both sets need at least three entries.
  const bg = READER_BG_SWATCHES[paper === "night" ? "dark" : "light"][2];
  return (
    <>
      <TextureSwatches label="Paper" name={TEXTURES.find(({ id }) => id === texture)?.label ?? "None"}>
        <TextureNoneSwatch active={texture === null} bg={bg} label="None" onClick={() => setTexture(null)} />
        {TEXTURES.map(({ id, label }) => (
          <TextureSwatch
            key={id}
            texId={id}
            active={texture === id}
            bg={bg}
            label={label}
            testId={`settings-reader-texture-${id}`}
            onClick={() => setTexture(id)}
          />
        ))}
      </TextureSwatches>
      <ReadingPreview texture={texture}>
        Als Gregor Samsa eines Morgens aus unruhigen Träumen erwachte, fand er sich in seinem Bett verwandelt.
      </ReadingPreview>
    </>
  );
}

/**
 * Passing `known={false}` hands over an empty list, which brings up the "None" text in place of
 * the rows.
 */
function Voices({ known = true }: { known?: boolean }) {
  // Kept in per cent, as the slider expects, and divided by 100 only for the readout: 110 becomes
  // "1.1×". One decimal is kept, so 100 and 104 both read "1.0×".
  const [speed, setSpeed] = useState(110);
  return (
    <VoiceDefaults
      speedLabel="Speed"
      speed={speed}
      onSpeedChange={setSpeed}
      speedReadout={`${(speed / 100).toFixed(1)}×`}
      defaultVoiceLabel="Default voices"
      voiceDefaults={known ? VOICES : []}
      emptyText="None"
      manageLabel="Manage voices"
      onGoVoices={nothing}
    />
  );
}

/**
 * The same components appear in contrasting settings: the navigation as sidebar and as flush list,
 * the select filled and outlined, the voices with and without entries, and the skeleton with its
 * defaults and with a single unlabelled block under a rule.
 */
export default function Settings() {
  return (
    <>
      <Specimen name="SettingsTitleBar" flow="column">
        <SettingsTitleBar title="Reading" backLabel="Back" onBack={nothing} />
      </Specimen>
      <Specimen name="SettingsNav">
        <div style={{ width: 220 }}>
          <SettingsNav label="Settings">
            <SettingsNavItem label="Reading" iconUrl={iconUrlFor("book-open")} active onSelect={nothing} />
            <SettingsNavItem label="Voices" iconUrl={iconUrlFor("volume-2")} badge="BETA" onSelect={nothing} />
            <SettingsNavItem label={SAMPLES.deLabel} iconUrl={iconUrlFor("settings")} onSelect={nothing} />
          </SettingsNav>
        </div>
        <div style={{ flex: 1, minWidth: 280 }}>
          <SettingsNav label="Settings, narrow" variant="list" spacing="flush">
            <SettingsNavItem label="Reading" iconUrl={iconUrlFor("book-open")} onSelect={nothing} />
            <SettingsNavItem label="Voices" iconUrl={iconUrlFor("volume-2")} active onSelect={nothing} />
          </SettingsNav>
        </div>
      </Specimen>
      <Specimen name="SettingsField" flow="column">
        <SettingsField label="Language" hint="Used for every book that names none.">
          <Select />
        </SettingsField>
        <SettingsField label={SAMPLES.deLabel} separated stack="column">
          <Select variant="outline" />
          <SettingsMicro
            label="Cloud account"
            note="anna@example.org"
            value="3.2 GB"
            action="Sign out"
            actionIcon={<Icon name="log-out" size={12} />}
            onAction={nothing}
          />
          <SettingsMicro label="Version" value="0.1.0" />
        </SettingsField>
        <SettingsField label="Page" separated layout="grid" stack="column">
          <Appearance />
        </SettingsField>
        <SettingsField label="Voice" separated>
          <Voices />
        </SettingsField>
        <SettingsField label="Without a voice" labelWidth={90}>
          <Voices known={false} />
        </SettingsField>
      </Specimen>
      <Specimen name="SwatchLegend">
        <SwatchLegend
          onToggle={nothing}
          items={[
            { id: "noun", color: "var(--color-pos-noun)", label: "Noun", enabled: true },
            { id: "verb", color: "var(--color-pos-verb)", label: "Verb", enabled: true },
            { id: "adjective", color: "var(--color-pos-adjective)", label: "Adjective", enabled: true },
            { id: "adverb", color: "var(--color-pos-adverb)", label: "Adverb", enabled: true },
            { id: "preposition", color: "var(--color-pos-preposition)", label: "Preposition", enabled: false },
          ]}
        />
      </Specimen>
      <Specimen name="SettingsSkeleton" flow="column">
        <SettingsSkeleton />
        <SettingsSkeleton head={false} fields={[{ h: 40, rule: true, label: "none" }]} />
      </Specimen>
    </>
  );
}
