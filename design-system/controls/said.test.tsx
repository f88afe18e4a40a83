// @vitest-environment happy-dom
import type { ReactElement } from "react";
import { expect, test } from "vitest";
import { AuthSubmitButton } from "../auth/AuthSubmitButton.tsx";
import { DialogPlate } from "../dialogs/DialogPlate.tsx";
import { DrawerHeader } from "../dialogs/DrawerHeader.tsx";
import { ErrorBanner } from "../dialogs/ErrorBanner.tsx";
import { ModalShell } from "../dialogs/ModalShell.tsx";
import { InkBar } from "../ink/InkBar.tsx";
import { TocStageBar } from "../reader/TocStageBar.tsx";
import { SettingsControls } from "../settings/SettingsControls.tsx";
import { SettingsField } from "../settings/SettingsField.tsx";
import { SettingsTitleBar } from "../settings/SettingsHeader.tsx";
import { SettingsNav, SettingsNavItem } from "../settings/SettingsNav.tsx";
import { SwatchLegend } from "../settings/SwatchLegend.tsx";
import { TextureNoneSwatch, TextureSwatch } from "../settings/TextureSwatches.tsx";
import { BookCardActs } from "../shelf/BookCardInfo.tsx";
import { render } from "../testing/render.ts";
import { ChipGroup } from "./ChipGroup.tsx";
import { ChoiceChips } from "./ChoiceChips.tsx";
import { ColorDots } from "./ColorDots.tsx";
import { CountedTextarea } from "./CountedTextarea.tsx";
import { EditableTitle } from "./EditableTitle.tsx";
import { EntryRow } from "./EntryRow.tsx";
import { FolioPager } from "./FolioPager.tsx";
import { HeaderIconButton } from "./HeaderIconButton.tsx";
import { RangeSlider } from "./RangeSlider.tsx";
import { SearchBox } from "./SearchBox.tsx";
import { SegmentedControl } from "./SegmentedControl.tsx";
import { ThemeSwatches } from "./ThemeSwatches.tsx";
import { UnderlineInput } from "./UnderlineInput.tsx";

const nothing = () => {};
const options = [
  { id: "de", value: "de", key: "de", label: "Deutsch", color: "#111", paper: "light" as const, enabled: false },
  { id: "fr", value: "fr", key: "fr", label: "Français", color: "#222", paper: "light" as const, enabled: true },
];
const choice = { options, value: "fr", onChange: nothing };
const names = [{ id: "fr", name: "Français" }];

/** What somebody who doesn't see them is told of the controls, and of the parts that they stand in. */
function said(): string[] {
  return Array.from(document.querySelectorAll("button, input, textarea, nav, [role]"), (element) => {
    const aria = (name: string) => element.getAttribute(`aria-${name}`);
    const textsOf = (ids: string | null) => ids?.split(" ").map((id) => document.getElementById(id)?.textContent);
    const name = textsOf(aria("labelledby"))?.join(" ") ?? aria("label");
    const states = ["pressed", "checked", "current", "expanded", "busy", "valuetext", "description"].filter(aria);
    const help = textsOf(aria("describedby")) ?? [];
    return [element.role, name ?? element.textContent, ...states.map((state) => `${state}=${aria(state)}`), ...help]
      .filter(Boolean)
      .join(" ");
  });
}

test.each<[string, ReactElement]>([
  ["chips", <ChipGroup key="" testid="" {...choice} />],
  ["choices", <ChoiceChips key="" {...choice} />],
  ["papers", <ThemeSwatches key="" {...choice} />],
  ["colours", <ColorDots key="" options={options} selectedKey="fr" onSelect={nothing} />],
  ["the legend", <SwatchLegend key="" items={options} onToggle={nothing} />],
])("of %s, each is named, and said to be chosen or not", (_what, element) => {
  render(element);
  expect(said()).toEqual(["Deutsch pressed=false", "Français pressed=true"]);
});

test.each<[string, ReactElement, string[]]>([
  [
    "segments",
    <SegmentedControl key="" {...choice} />,
    ["radiogroup DeutschFrançais", "radio Deutsch checked=false", "radio Français checked=true"],
  ],
  [
    "a slider",
    <RangeSlider key="" value={2} min={1} max={3} onChange={nothing} ariaLabel="Size" readout="2 px" />,
    ["Size valuetext=2 px"],
  ],
  ["a search", <SearchBox key="" value="x" onChange={nothing} placeholder="Search" />, ["Search"]],
  ["a note", <CountedTextarea key="" value="x" onChange={nothing} maxLength={9} placeholder="Note" />, ["Note"]],
  ["an answer", <UnderlineInput key="" value="x" onChange={nothing} onEnter={nothing} ariaLabel="Word" />, ["Word"]],
  [
    "a title",
    <EditableTitle key="" title="Nebel" onCommit={nothing} editLabel="Rename" />,
    ["button Nebel description=Rename"],
  ],
  [
    "a bookmark",
    <EntryRow key="" title="Nebel" onSelect={nothing} action={{ icon: null, label: "Remove", onClick: nothing }} />,
    ["Nebel", "Remove"],
  ],
  [
    "pages",
    <FolioPager key="" page={2} totalPages={3} onPrev={nothing} onNext={nothing} prevLabel="Back" nextLabel="On" />,
    ["Back", "On"],
  ],
  ["the head of a page", <SettingsTitleBar key="" title="Book" backLabel="Back" onBack={nothing} />, ["Back"]],
  ["a button without text", <HeaderIconButton key="" iconUrl="" onClick={nothing} title="Voices" />, ["Voices"]],
  [
    "a setting",
    <SettingsField key="" label="Font">
      <SettingsControls label="Language" options={names} value="fr" onChange={nothing} />
    </SettingsField>,
    ["group Font", "Language Français expanded=false"],
  ],
  [
    "a setting whose value there isn't any more",
    <SettingsControls key="" label="Language" options={names} value="tlh" onChange={nothing} />,
    ["Language Français expanded=false"],
  ],
  [
    "sections",
    <SettingsNav key="" label="Settings">
      <SettingsNavItem label="Account" active onSelect={nothing} />
      <SettingsNavItem label="Voice" onSelect={nothing} />
    </SettingsNav>,
    ["Settings", "Account current=page", "Voice"],
  ],
  [
    "textures",
    <div key="">
      <TextureNoneSwatch active bg="" label="None" onClick={nothing} />
      <TextureSwatch bg="" label="Laid" onClick={nothing} />
    </div>,
    ["None pressed=true", "Laid pressed=false"],
  ],
  [
    "a failure",
    <ErrorBanner key="" message="Not loaded." retryLabel="Retry" onRetry={nothing} />,
    ["alert Not loaded.Retry", "Retry"],
  ],
  [
    "a dialog",
    <ModalShell key="">
      <DialogPlate title="Add a book" />
    </ModalShell>,
    ["dialog Add a book"],
  ],
  [
    "a drawer",
    <ModalShell key="">
      <DrawerHeader title="Notes" closeLabel="Close" onClose={nothing} actionIconUrl="x" actionTitle="Export" />
    </ModalShell>,
    ["dialog Notes", "Export", "Close"],
  ],
  ["a form", <AuthSubmitButton key="" label="Sign in" loadingLabel="Signing in" loading />, ["Signing in busy=true"]],
  [
    "a passage that may become a chapter",
    <TocStageBar key="" quote="I" confirmLabel="Add" dismissLabel="Leave it" onConfirm={nothing} onCancel={nothing} />,
    ["Add", "Leave it"],
  ],
  [
    "the pen's bar",
    <InkBar
      key=""
      tool="pen"
      colors={["#111111", "#222222"]}
      value="#111111"
      labels={{ pen: "Pen", highlighter: "Marker", done: "Done" }}
      onTool={nothing}
      onColor={nothing}
      onDone={nothing}
    />,
    ["Pen pressed=true", "Marker pressed=false", "#111111 pressed=true", "#222222 pressed=false", "Done"],
  ],
  [
    "what can be done with a book's words",
    <BookCardActs
      key=""
      vocab={{ label: "Review", count: 0, onClick: nothing }}
      recall={{ label: "Recall", count: 2, onClick: nothing, help: "On the page" }}
    />,
    ["Review", "Recall2 On the page", "tooltip On the page"],
  ],
])("%s: what it is, and how it stands", (_what, element, told) => {
  render(element);
  expect(said()).toEqual(told);
});
