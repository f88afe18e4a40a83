// @vitest-environment happy-dom
import type { ReactElement } from "react";
import { expect, test } from "vitest";
import { AuthSubmitButton } from "../auth/AuthSubmitButton.tsx";
import { BookMetadataEditor } from "../book-settings/BookMetadataEditor.tsx";
import { DialogPlate } from "../dialogs/DialogPlate.tsx";
import { DrawerHeader } from "../dialogs/DrawerHeader.tsx";
import { ErrorBanner } from "../dialogs/ErrorBanner.tsx";
import { ModalShell } from "../dialogs/ModalShell.tsx";
import { ScopeBanner } from "../dialogs/ScopeBanner.tsx";
import { InkBar } from "../ink/InkBar.tsx";
import { InkPaletteField } from "../ink/InkPaletteField.tsx";
import { NoteBook } from "../notes/NoteBook.tsx";
import { NoteLeaf } from "../notes/NoteLeaf.tsx";
import { FeatureList } from "../onboarding/FeatureList.tsx";
import { OnboardingSteps } from "../onboarding/OnboardingSteps.tsx";
import { WizardCard, WizardHeader } from "../onboarding/WizardCard.tsx";
import { ManageSection } from "../pages/ManagePage.tsx";
import { QuickFixButton } from "../reader/ParagraphFixEditor.tsx";
import { PaginationProgress } from "../reader/ReaderStates.tsx";
import { TocStageBar } from "../reader/TocStageBar.tsx";
import { BookVocabTitle } from "../review/BookVocabTitle.tsx";
import { CardFace } from "../review/CardFace.tsx";
import { Flashcard } from "../review/Flashcard.tsx";
import { HairlineProgress } from "../review/HairlineProgress.tsx";
import { SettingsControls } from "../settings/SettingsControls.tsx";
import { SettingsField } from "../settings/SettingsField.tsx";
import { SettingsTitleBar } from "../settings/SettingsHeader.tsx";
import { SettingsMicro } from "../settings/SettingsMicro.tsx";
import { SettingsNav, SettingsNavItem } from "../settings/SettingsNav.tsx";
import { SwatchLegend } from "../settings/SwatchLegend.tsx";
import { TextureNoneSwatch, TextureSwatch } from "../settings/TextureSwatches.tsx";
import { VoiceDefaults } from "../settings/VoiceDefaults.tsx";
import { BookCardActs, BookCardInfo } from "../shelf/BookCardInfo.tsx";
import { LibraryCard } from "../shelf/LibraryCard.tsx";
import { byTestId, render } from "../testing/render.ts";
import { DropPicked } from "../upload/DropContent.tsx";
import { ChipGroup } from "./ChipGroup.tsx";
import { ChoiceChips } from "./ChoiceChips.tsx";
import { ColorDots } from "./ColorDots.tsx";
import { CountedTextarea } from "./CountedTextarea.tsx";
import { EditableTitle } from "./EditableTitle.tsx";
import { EntryRow } from "./EntryRow.tsx";
import { ExpandableText } from "./ExpandableText.tsx";
import { FolioPager } from "./FolioPager.tsx";
import { GroupHeading } from "./GroupHeading.tsx";
import { HeaderIconButton } from "./HeaderIconButton.tsx";
import { LocaleSwitcher } from "./LocaleSwitcher.tsx";
import { PageIndicator } from "./PageIndicator.tsx";
import { RangeSlider } from "./RangeSlider.tsx";
import { SearchBox } from "./SearchBox.tsx";
import { SegmentedControl } from "./SegmentedControl.tsx";
import { ThemeSwatches } from "./ThemeSwatches.tsx";
import { UnderlineInput } from "./UnderlineInput.tsx";

/**
 * Stands in for the callbacks that the props require. These tests only render and read, so it is
 * never expected to run.
 */
const nothing = () => {};
/**
 * One array serves components that look for different fields: some match by value or key, others
 * read color or paper. For the legend, enabled is the state itself, so it has to agree with the
 * selection used elsewhere: "fr" on, "de" off.
 */
const options = [
  { id: "de", value: "de", key: "de", label: "Deutsch", color: "#111", paper: "light" as const, enabled: false },
  { id: "fr", value: "fr", key: "fr", label: "Français", color: "#222", paper: "light" as const, enabled: true },
];
/**
 * The second option is the chosen one, so a component that simply marked the first would fail.
 */
const choice = { options, value: "fr", onChange: nothing };
/**
 * A single name, so that a value that isn't in the list, such as "tlh", leaves just one option
 * that can be shown in its place.
 */
const names = [{ id: "fr", name: "Français" }];

/** What somebody who doesn't see them is told of the controls, and of the parts that they stand in. */
function said(): string[] {
  // The elements come in document order, and one that matches several selectors is listed once.
  // Nested matches get lines of their own, so a group or dialog stands before the buttons inside
  // it. Headings and plain text aren't matched; they count only as part of some element's name or
  // text.
  return Array.from(document.querySelectorAll("button, input, textarea, nav, [role]"), (element) => {
    // Gives null for a missing attribute but the string "false" for one that is set to false. The
    // states below depend on that difference.
    const aria = (name: string) => element.getAttribute(`aria-${name}`);
    // The attribute may hold several ids, parted by spaces. Without the attribute the result is
    // undefined, which lets the callers fall back. An id that no element has gives an undefined
    // entry, which join and the later filter both turn into nothing.
    const textsOf = (ids: string | null) => ids?.split(" ").map((id) => document.getElementById(id)?.textContent);
    // aria-labelledby wins over aria-label, as it does for assistive technology. The fallback is
    // taken only when the first is missing: a reference that leads nowhere gives an empty name,
    // and so shows up as a difference in the test.
    const name = textsOf(aria("labelledby"))?.join(" ") ?? aria("label");
    // Filtering by the attribute's own value keeps "false", which is a non-empty string, and drops
    // attributes that are missing or empty. The order of this array is the order in the output,
    // whatever order the markup has.
    const states = ["pressed", "checked", "current", "expanded", "busy", "valuetext", "description"].filter(aria);
    // Descriptions are kept as text without a prefix and go last. The empty array makes the spread
    // below work for elements that have none.
    const help = textsOf(aria("describedby")) ?? [];
    // Only a role that is written in the markup appears, so a native button adds none. An element
    // without an ARIA name is told by its text: the radiogroup reads "DeutschFrançais", its
    // options run together. The slider gives no role, the name "Size" and one state, which makes
    // "Size valuetext=2 px". Empty parts are filtered out before joining, so they leave no double
    // spaces.
    return [element.role, name ?? element.textContent, ...states.map((state) => `${state}=${aria(state)}`), ...help]
      .filter(Boolean)
      .join(" ");
  });
}

// Five components that take their selection in different ways, by value, by selectedKey or by a
// flag on each item, are held to the same result.
test.each<[string, ReactElement]>([
  ["chips", <ChipGroup key="" testid="" {...choice} />],
  ["choices", <ChoiceChips key="" {...choice} />],
  ["papers", <ThemeSwatches key="" {...choice} />],
  ["colours", <ColorDots key="" options={options} selectedKey="fr" onSelect={nothing} />],
  ["the legend", <SwatchLegend key="" items={options} onToggle={nothing} />],
])("of %s, each is named, and said to be chosen or not", (_what, element) => {
  render(element);
  // Both states have to be spelled out. An option that left aria-pressed off when not chosen would
  // read just "Deutsch" and fail. The swatches' colours and papers must not get into the names
  // either.
  expect(said()).toEqual(["Deutsch pressed=false", "Français pressed=true"]);
});

// The third column lists what said() returns, one string for each matched element. Some rows hold
// a rule of their own: a setting whose value "tlh" isn't among its options shows "Français"
// instead, a bookmark's action is named together with its entry as "Remove: Nebel", and a section
// that isn't the present one has no aria-current at all.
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
    ["Nebel", "Remove: Nebel"],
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
  [
    "a field of a book that needs an explanation",
    <BookMetadataEditor
      key=""
      fields={[{ label: "Year", testId: "", value: "", onChange: nothing, hint: "Four digits" }]}
    />,
    ["group Year", "Year Four digits"],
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
    "a palette that is full",
    <InkPaletteField
      key=""
      {...{ colors: ["#111111"], selected: 0, current: "#111111", sample: "", canAdd: false, canRemove: true }}
      {...{ onSelect: nothing, onEdit: nothing, onAdd: nothing, onRemove: nothing }}
      labels={{ label: "Inks", hint: "", add: "Add", remove: "Remove" }}
    />,
    ["group Inks", "#111111 pressed=true", "Inks", "Remove"],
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
  // Elements that depend on their surroundings are rendered inside them: the title of a plate or
  // drawer header gets its id from a context, so those rows wrap it in a ModalShell.
  render(element);
  // The whole list is compared, so an extra control fails as surely as a missing one. The full
  // palette has no "Add" since canAdd is false. Text inside a container is told twice, once by the
  // container and once by the control: "alert Not loaded.Retry", then "Retry". Of the two counts
  // only the 2 is told, in "Recall2", while the 0 is left out. The help text also comes twice, as
  // the button's description and as the tooltip itself.
  expect(said()).toEqual(told);
});

/**
 * The empty labels would be invisible if they were shown, so this card tests the title and the
 * progress, not the labels of other states. "English" is the one that would show: the narrow card
 * must leave it out and read "Emma0%".
 */
const card = { title: "Emma", onRename: nothing, processingLabel: "", errorLabel: "", languageLabel: "English" };
/**
 * Nothing is due here, so the expected texts hold "Review" without a 0. It serves both as the acts
 * of a card and, spread, as the props of BookCardActs.
 */
const review = { vocab: { label: "Review", count: 0, onClick: nothing } };
/**
 * The callbacks for turning pages are all given, so it isn't for want of a handler that the
 * notebook of one page shows no way to turn.
 */
const turns = { onBack: nothing, onToIndex: nothing, onToLeaf: nothing, onPrev: nothing, onNext: nothing };
/**
 * "Swipe" is set so that it can be missed: with nav set to buttons, the leaf must read
 * "BackGermanIndex", without the hint and without the folio "1 / 1".
 */
const labels = { backLabel: "Back", indexLabel: "Index", flipHint: "Swipe", prevLabel: "", nextLabel: "" };
/**
 * Two languages share this voice, so the same name and size are expected twice, once after each
 * language. A list that told its rows apart by voice alone would be in trouble here.
 */
const anna = { voice: "Anna", size: "60 MB" };
/**
 * The number 100 is the slider's value and must not appear as text; what is read is the readout,
 * "1×".
 */
const speed = { speedLabel: "Speed", speed: 100, onSpeedChange: nothing, speedReadout: "1×" };
/**
 * "None" belongs to an empty list. Since two defaults are passed, it must not appear in the
 * expected text.
 */
const voices = { defaultVoiceLabel: "Voices", emptyText: "None", manageLabel: "Manage", onGoVoices: nothing };
/**
 * With canAdd and canRemove both false, neither "Add" nor "Remove" may appear, which leaves
 * "Inks#111111".
 */
const paletteLabels = { label: "Inks", hint: "", add: "Add", remove: "Remove" };

/** Cases with nothing to show, too much, or two of a kind. */
test.each<[string, ReactElement, string]>([
  ["a group that is empty", <GroupHeading key="" text="Verbs" count={0} />, "Verbs0"],
  ["a drawer that is empty", <DrawerHeader key="" title="Notes" count={0} />, "Notes"],
  ["a section without news", <SettingsNavItem key="" label="Voices" badge={0} onSelect={nothing} />, "Voices"],
  ["a setting that is 0", <SettingsMicro key="" label="Words" value={0} />, "Words0"],
  [
    "a correction that finds nothing",
    <QuickFixButton key="" fix={{ label: "Blanks", count: 0, go: nothing }} />,
    "Blanks",
  ],
  ["a place", <EntryRow key="" title="p. 3" icon="○" activeIcon="●" />, "○p. 3"],
  ["the present place", <EntryRow key="" title="p. 3" icon="○" activeIcon="●" active />, "●p. 3"],
  ["a text that is all there is", <ExpandableText key="" text="Short" moreLabel="More" lessLabel="Less" />, "Short"],
  [
    "a page of a book whose end isn't known",
    <PageIndicator key="" currentPage={3} totalPages={0} onGoToPage={nothing} />,
    "3 / —",
  ],
  [
    "a language that there isn't any more",
    <LocaleSwitcher key="" current="xx" options={[{ id: "en", label: "English" }]} onChange={nothing} />,
    "English",
  ],
  [
    "a file that is on its way",
    <DropPicked key="" name="a.txt" sizeLabel="2 KB" changeLabel="Change" onClear={nothing} locked />,
    "a.txt2 KB",
  ],
  ["more than all pages", <PaginationProgress key="" percent={140} />, "100%"],
  ["less than none", <PaginationProgress key="" percent={-5} />, "0%"],
  [
    "a narrow card of a book",
    <BookCardInfo key="" {...card} state="ready" progress={0} stack acts={review} />,
    "Emma0%",
  ],
  [
    "a book none of whose words are due",
    <BookCardActs key="" {...review} recall={{ ...review.vocab, label: "Recall", help: "On the page" }} />,
    "ReviewRecallOn the page",
  ],
  ["a book of the catalog that is on its way", <LibraryCard key="" catalogId="" cover="" title="Emma" loading />, ""],
  [
    "settings that are on their way",
    <ManageSection key="" loading>
      Voices
    </ManageSection>,
    "",
  ],
  [
    "a sheet of notes",
    <NoteLeaf
      key=""
      entries={[
        { title: "Wald", body: "", cite: "" },
        { num: "07", title: "See", body: "", cite: "" },
      ]}
    />,
    "01Wald07See",
  ],
  [
    "a notebook of one page",
    <NoteBook
      key=""
      {...{ ...labels, ...turns, title: "German", meta: "", folio: "1 / 1", index: [], notes: [] }}
      view="leaf"
      nav="buttons"
      ruling="波点"
    />,
    "BackGermanIndex",
  ],
  [
    "the words of a book without any",
    <BookVocabTitle key="" title="Emma" meta="" backHref="/" reviewHref="/review" onPrint={nothing} />,
    "Emma",
  ],
  ["a turned card that is answered in place", <Flashcard key="" flipped back="forest" drill="W_ld" />, "W_ld"],
  [
    "a card without a book",
    <CardFace key="" pos="noun">
      Wald
    </CardFace>,
    "nounWald",
  ],
  [
    "one voice for two languages",
    <VoiceDefaults
      key=""
      {...{ ...speed, ...voices }}
      voiceDefaults={[
        { lang: "German", ...anna },
        { lang: "French", ...anna },
      ]}
    />,
    "Speed1×VoicesGermanAnna60 MBFrenchAnna60 MBManage",
  ],
  [
    "the last ink",
    <InkPaletteField
      key=""
      {...{ colors: ["#111111"], selected: 0, current: "#111111", sample: "", labels: paletteLabels }}
      {...{ canAdd: false, canRemove: false, onSelect: nothing, onEdit: nothing, onAdd: nothing, onRemove: nothing }}
    />,
    "Inks#111111",
  ],
  ["a review that begins", <HairlineProgress key="" percent={0} counter="0 / 5" />, "0 / 5"],
  [
    "the words of a book whose title is on its way",
    <ScopeBanner key="" label="Words of" action={{ label: "All words", onClick: nothing }} />,
    "Words of…All words",
  ],
  [
    "what stands under a book's fields",
    <BookMetadataEditor key="" fields={[]}>
      Cover
    </BookMetadataEditor>,
    "Cover",
  ],
  ["a step with a title alone", <WizardCard key="" step={1} title="Welcome" />, "1 / 3WelcomeContinue"],
  ["uses without a title", <FeatureList key="" items={[{ body: "Look up" }, { body: "Ask" }]} />, "Look upAsk"],
  ["the page after the last step", <WizardHeader key="" step={4} total={3} label="" />, "4 / 3"],
  ["a step that there isn't", <OnboardingSteps key="" step={5} introTitle="Welcome" />, "Welcome"],
])("%s: nothing is said too much, nor too little", (_what, element, text) => {
  // The wrapper confines the reading to the element under test. Its text is joined without
  // separators, so a heading "Verbs" with a count of 0 reads "Verbs0".
  render(<div data-testid="here">{element}</div>);
  // The comparison is exact, and textContent sees visually hidden text but no attributes, so a
  // card that is loading must give an empty string. The rows fix how the limits behave: progress
  // is held between 0 and 100, so 140 reads "100%" and -5 reads "0%", while the wizard's header
  // isn't held and reads "4 / 3". A note without a number takes its place in the list, "01", and
  // one with a number keeps it, "07". A count of 0 shows in a group's heading but not in a
  // drawer's.
  expect(byTestId("here").textContent).toBe(text);
});
