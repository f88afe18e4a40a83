/*
 * Puts the controls on one page, in groups, with sample data in normal and extreme states. The
 * state lives in the one component below, and controls that show the same kind of value share it,
 * so that a change in one can be seen in its neighbours. Specimens that show a fixed look get
 * constant values and a handler that does nothing. No choice made here reaches beyond this page's
 * own state.
 */
import { useState } from "react";
import { Icon } from "../foundations/Icon.tsx";
import { iconUrlFor } from "../foundations/icons.ts";
import { RoundIconButton } from "../foundations/RoundIconButton.tsx";
import { Specimen, Stage } from "../gallery/Specimen.tsx";
import { SAMPLES } from "../gallery/samples.ts";
import { ResizeGrip } from "../interaction/ResizeGrip.tsx";
import { BookshelfLoading, ShelfSkeletonList } from "../shelf/BookshelfLoading.tsx";
import { CheckboxLabel } from "./CheckboxLabel.tsx";
import { ChipGroup, LanguageIndex } from "./ChipGroup.tsx";
import { ChoiceChips } from "./ChoiceChips.tsx";
import { ColorDots } from "./ColorDots.tsx";
import { CountedTextarea } from "./CountedTextarea.tsx";
import { EditableTitle } from "./EditableTitle.tsx";
import { EntryRow } from "./EntryRow.tsx";
import { ExpandableText } from "./ExpandableText.tsx";
import { FilterChip } from "./FilterChip.tsx";
import { FolioPager } from "./FolioPager.tsx";
import { GroupHeading } from "./GroupHeading.tsx";
import { HeaderIconButton } from "./HeaderIconButton.tsx";
import { IconDropdown, IconDropdownButton } from "./IconDropdown.tsx";
import { InlineHint } from "./InlineHint.tsx";
import { LocaleSwitcher } from "./LocaleSwitcher.tsx";
import { PageIndicator } from "./PageIndicator.tsx";
import { PageToolbar } from "./PageToolbar.tsx";
import { RangeSlider } from "./RangeSlider.tsx";
import { SearchBox } from "./SearchBox.tsx";
import { SegmentedControl } from "./SegmentedControl.tsx";
import { StepTrack } from "./StepTrack.tsx";
import { TextSample } from "./TextSample.tsx";
import { ThemeSwatches } from "./ThemeSwatches.tsx";
import { UnderlineInput } from "./UnderlineInput.tsx";

/**
 * For handlers whose effect isn't part of the specimen. The open dropdowns rely on it: open is
 * fixed and onToggle changes nothing, so the owner never closes them.
 */
const nothing = () => {};

/**
 * The counts add up: 30, 12 and 0 make the 42 of "all". The zero is there to show a language
 * without books, and the labels bring Latin, Korean and Cyrillic letters into one list.
 */
const LANGUAGES = [
  { value: "all", label: "All languages", count: 42 },
  { value: "de", label: "Deutsch", count: 30 },
  { value: "ko", label: "한국어", count: 12 },
  { value: "ru", label: "Русский", count: 0 },
];
/**
 * The ids are inferred as string and not as literals, which is why the generic controls accept
 * setMode, a setter for a string, as their onChange. Adding "as const" here would narrow Id, and
 * the mode state would need the same type.
 */
const MODES = [
  { id: "read", label: "Read" },
  { id: "study", label: "Study" },
  { id: "listen", label: "Zuhören" },
];
/**
 * Each language is named in itself, so that whoever can't read the present one still finds their
 * own.
 */
const LOCALES = [
  { id: "en", label: "English" },
  { id: "zh", label: "简体中文" },
  { id: "ru", label: "Русский" },
];
/**
 * Key and colour are the same text, so the one state below can serve as selectedKey and also be
 * printed as the readout. With keys of another kind the readout would show the key and not the
 * colour.
 */
const COLORS = [
  { key: "#c0392b", color: "#c0392b" },
  { key: "#002fa7", color: "#002fa7" },
  { key: "#e8c547", color: "#e8c547" },
];

/**
 * Some specimens stand at an edge on purpose. The StepTrack with 40 on a range from 12 to 28 would
 * be at 175% and is drawn at 100%, and the RangeSlider from 0 to 0 has a range without length. The
 * open dropdowns are rendered twice, with and without loading, each on a stage of its own height.
 */
export default function Controls() {
  // Shared by the first StepTrack, the two buttons beside it and the first RangeSlider. At 18 on
  // 12 to 28 the knob stands at 37.5%, between the ticks at 25% and 50%, so it can be told apart
  // from them.
  const [size, setSize] = useState(18);
  // Both search boxes and the search of the toolbar under "Lists" show this text, so typing in one
  // fills all three.
  const [text, setText] = useState("");
  // 21 characters four times make 84 of the 100 allowed. That is a larger share than the 401 of
  // 500 at which the test sees the count appear, and it leaves 16 characters to type up to the
  // limit.
  const [note, setNote] = useState("A note of some length".repeat(4));
  // Moves the chips, the index and the first dropdown together. The compact dropdown is held at
  // "all" and the open ones at "de", whatever is chosen here.
  const [language, setLanguage] = useState("de");
  // Both looks of the SegmentedControl and the ChoiceChips follow this, so the same choice can be
  // compared in three forms.
  const [mode, setMode] = useState("read");
  // Changes only what the switcher shows; the texts of the gallery are fixed.
  const [locale, setLocale] = useState("en");
  // The type is given by hand because the title can become any text. If the sample had a literal
  // type, an inferred state could accept that one text only.
  const [title, setTitle] = useState<string>(SAMPLES.fr);
  // Shown by the first PageIndicator alone. The other two are held at 3 and 0 with a total of 0,
  // the state in which the number of pages isn't known.
  const [page, setPage] = useState(12);
  // Has to be a key from COLORS for a dot to match it. The three rows of dots share it, and the
  // last also prints it.
  const [color, setColor] = useState("#002fa7");
  const [checked, setChecked] = useState(true);
  // A word with ö and ß, since the UnderlineInput draws what is typed as text of its own beside
  // the input. Enter has no effect here, as onEnter does nothing.
  const [answer, setAnswer] = useState("Größe");
  // Holds the id of a theme, not its paper. It moves the mark between the swatches and isn't
  // handed to PaperContext, so the gallery keeps its own paper.
  const [theme, setTheme] = useState("light");
  return (
    <>
      <Specimen name="StepTrack, RangeSlider" flow="column">
        <div style={{ display: "flex", gap: 12, maxWidth: 420 }}>
          <RoundIconButton iconUrl={iconUrlFor("minus")} ariaLabel="Smaller" onClick={() => setSize(size - 1)} />
          <StepTrack value={size} min={12} max={28} steps={5} readout={`${size} px`} onBump={nothing} />
          <RoundIconButton iconUrl={iconUrlFor("plus")} ariaLabel="Larger" onClick={() => setSize(size + 1)} />
        </div>
        <div style={{ maxWidth: 420 }}>
          <RangeSlider value={size} min={12} max={28} ariaLabel="Size" readout={String(size)} onChange={setSize} />
          <RangeSlider value={0} min={0} max={0} ariaLabel="Nothing to choose" onChange={nothing} />
          <StepTrack value={40} min={12} max={28} label="Size" />
        </div>
      </Specimen>
      <Specimen name="Icon buttons">
        <RoundIconButton iconUrl={iconUrlFor("bookmark")} ariaLabel="Bookmark" active onClick={nothing} />
        <RoundIconButton iconUrl={iconUrlFor("highlighter")} ariaLabel="Mark" disabled />
        <RoundIconButton iconUrl={iconUrlFor("search")} ariaLabel="Search" busy onClick={nothing} />
        <RoundIconButton iconUrl={iconUrlFor("pencil")} ariaLabel="Edit" size="tap" />
        <RoundIconButton iconUrl={iconUrlFor("pencil")} ariaLabel="Edit" size="touch" />
        <HeaderIconButton iconUrl={iconUrlFor("search")} title="Search" onClick={nothing} />
        <HeaderIconButton iconUrl={iconUrlFor("languages")} title="Translate" active={false} onClick={nothing} />
        <HeaderIconButton iconUrl={iconUrlFor("globe")} ariaLabel="Language" box="touch" onClick={nothing} />
      </Specimen>
      <Specimen name="Text entry">
        <div style={{ width: 240 }}>
          <EditableTitle title={title} onCommit={setTitle} testId="gallery-title" />
        </div>
        <UnderlineInput value={answer} onChange={setAnswer} onEnter={nothing} ariaLabel="Answer" />
        <SearchBox value={text} onChange={setText} placeholder="Search books" />
        <SearchBox value={text} onChange={setText} placeholder="Search books" variant="underline" />
        <div style={{ width: 300 }}>
          <CountedTextarea value={note} onChange={setNote} maxLength={100} placeholder="Note" />
        </div>
        <PageIndicator
          currentPage={page}
          totalPages={340}
          onGoToPage={setPage}
          testId="gallery-pages"
          inputTestId="gallery-page-input"
        />
        <PageIndicator currentPage={3} totalPages={0} onGoToPage={setPage} />
        <PageIndicator currentPage={0} totalPages={0} onGoToPage={setPage} />
      </Specimen>
      <Specimen name="Choices">
        <SegmentedControl options={MODES} value={mode} onChange={setMode} />
        <SegmentedControl options={MODES} value={mode} onChange={setMode} variant="plain" />
        <ChoiceChips options={MODES} value={mode} onChange={setMode} />
        <FilterChip label="Unread" active onClick={nothing} />
        <FilterChip label={SAMPLES.deLabel} onClick={nothing} />
        <ChipGroup testid="gallery-languages" options={LANGUAGES} value={language} onChange={setLanguage} />
        <LanguageIndex options={LANGUAGES} value={language} onChange={setLanguage} />
        <CheckboxLabel checked={checked} onChange={setChecked}>
          Keep me signed in
        </CheckboxLabel>
        <ThemeSwatches
          options={[
            { id: "light", label: "Light", paper: "light" },
            { id: "dark", label: "Night", paper: "night" },
          ]}
          value={theme}
          onChange={setTheme}
        />
      </Specimen>
      <Specimen name="Colours">
        <ColorDots options={COLORS} selectedKey={color} onSelect={setColor} />
        <ColorDots options={COLORS} selectedKey={color} onSelect={setColor} compact label="Ink" />
        <ColorDots
          options={COLORS}
          selectedKey={color}
          onSelect={setColor}
          size={30}
          readout={color}
          onReset={nothing}
        />
      </Specimen>
      <Specimen name="Dropdowns">
        <IconDropdown
          testId="gallery-filter"
          label="Language"
          icon="globe"
          options={LANGUAGES}
          value={language}
          onChange={setLanguage}
        />
        <IconDropdown
          testId="gallery-compact"
          label="Language"
          options={LANGUAGES}
          value="all"
          onChange={nothing}
          compact
          loading
        />
        <IconDropdownButton label="More filters" icon="sliders-horizontal" onToggle={nothing} />
        <LocaleSwitcher current={locale} options={LOCALES} onChange={setLocale} />
      </Specimen>
      <Specimen name="Open dropdowns">
        {[false, true].map((loading) => (
          <Stage key={String(loading)} height={220}>
            <IconDropdown
              testId={`gallery-open-${loading}`}
              label="Language"
              options={LANGUAGES}
              value="de"
              onChange={nothing}
              open
              onToggle={nothing}
              loading={loading}
            />
          </Stage>
        ))}
      </Specimen>
      <Specimen name="Lists" flow="column">
        <PageToolbar
          count="42 books"
          search={{ value: text, onChange: setText, placeholder: "Search" }}
          action={{ label: "Add", onClick: nothing }}
        >
          <FilterChip label="Unread" onClick={nothing} />
        </PageToolbar>
        <PageToolbar countLoading />
        <GroupHeading text="Deutsch" count={0} first />
        <GroupHeading text="Français" />
        <ul>
          <EntryRow
            icon={<Icon name="bookmark" />}
            title={SAMPLES.ru}
            subtitle={SAMPLES.de}
            meta="p. 12"
            onSelect={nothing}
            action={{ icon: <Icon name="x" size={14} />, label: "Delete", onClick: nothing }}
          />
          <EntryRow icon={<Icon name="bookmark" />} title={SAMPLES.ja} meta="p. 340" active onSelect={nothing} />
          <EntryRow icon={<Icon name="play" />} activeIcon={<Icon name="pause" />} title={SAMPLES.fr} active />
          <EntryRow title="Not selectable" />
        </ul>
        <FolioPager page={2} totalPages={5} onPrev={nothing} onNext={nothing} prevLabel="Previous" nextLabel="Next" />
        <InlineHint text="A hint that stands in the line of things." />
        <div style={{ maxWidth: 360 }}>
          <ExpandableText
            text={`${SAMPLES.fr}. `.repeat(12)}
            expandedText={`${SAMPLES.fr}. `.repeat(12)}
            moreLabel="More"
            lessLabel="Less"
          />
          <ExpandableText text="Short enough." moreLabel="More" lessLabel="Less" />
        </div>
        <TextSample text={SAMPLES.zh} language="zh" fontSize={20} />
        <div style={{ position: "relative", width: 60, height: 40 }}>
          <ResizeGrip onResizeStart={nothing} />
        </div>
      </Specimen>
      <Specimen name="Placeholders" flow="column">
        <BookshelfLoading count={4} columns={6} />
        <ShelfSkeletonList count={2} />
      </Specimen>
    </>
  );
}
