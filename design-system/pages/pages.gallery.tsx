/*
 * Shows the page components side by side in the gallery, one `Specimen` for each family, with
 * fixed props in place of real data. Within a specimen the same component is repeated with
 * different props, so that its variants can be compared: a heading inline and as a bar, an empty
 * state with and without a call to action, a grade row with short and long labels. Nothing here
 * keeps state, and the handlers that are passed do nothing.
 */
import { usePaper } from "../foundations/PaperContext.ts";
import { Specimen, Stage } from "../gallery/Specimen.tsx";
import { SAMPLES } from "../gallery/samples.ts";
import { BRAND_MARK_SRC, EmptyState } from "./EmptyState.tsx";
import { GradeRow } from "./GradeRow.tsx";
import {
  ManageButton,
  ManageFootnote,
  ManageHint,
  ManageList,
  ManageMeta,
  ManagePage,
  ManagePageTitle,
  ManageRow,
  ManageRowActions,
  ManageSection,
  ManageSectionHeading,
  ManageWarning,
} from "./ManagePage.tsx";
import { PageHeading } from "./PageHeading.tsx";
import { PageColumn, PageShell } from "./PageShell.tsx";
import { SectionHeading } from "./SectionHeading.tsx";

/**
 * Stands in for handlers that a component requires or that decide what it renders. `PageHeading`,
 * for one, shows its back button only when it gets an `onBack`, so leaving the handler out would
 * change the specimen.
 */
const nothing = () => {};

export default function Pages() {
  // Read once here and handed to each `EmptyState` as a prop. The other specimens are given no
  // paper by this component.
  const paper = usePaper();
  // Each example covers a branch of its component. The second bar heading has a subtitle, which
  // sets `data-sub` as well as `data-bar`; the inline heading has one action of each variant. The
  // Japanese section heading turns the rule off, and "Voices" renders an `h1` where the two before
  // it render an `h2`. The last `ManageSection` is given `loading` and skeleton fields in place of
  // children. `PageShell` sits in a `Stage` of height 220, with its extra class passed through
  // `clipClass`.
  return (
    <>
      <Specimen name="PageHeading" flow="column">
        <PageHeading
          title="Vocabulary"
          meta="128 words"
          actions={[
            { label: "Export", go: nothing },
            { label: "Settings", go: nothing, icon: "settings", variant: "icon" },
            { label: "Review now", go: nothing, variant: "primary" },
          ]}
        />
        <PageHeading variant="bar" title={SAMPLES.deLabel} onBack={nothing} />
        <PageHeading variant="bar" title={SAMPLES.ru} subtitle="Фёдор Достоевский" onBack={nothing} />
      </Specimen>
      <Specimen name="SectionHeading" flow="column">
        <SectionHeading
          kicker="Reading"
          title="How the page looks"
          blurb="Paper, type and size for every book that has no settings of its own."
        />
        <SectionHeading title={SAMPLES.ja} rule={false} lang="ja" />
        <SectionHeading title="Voices" scale="page" />
      </Specimen>
      <Specimen name="EmptyState">
        <EmptyState
          paper={paper}
          title="No books yet"
          markSrc={BRAND_MARK_SRC}
          body="Add a book, and it opens where you stopped reading."
          cta="Add a book"
          onCta={nothing}
        />
        <EmptyState paper={paper} size="sm" title="No notes" body={SAMPLES.zh} lang="zh" />
        <EmptyState paper={paper} size="lg" title="Nothing found" />
      </Specimen>
      <Specimen name="GradeRow" flow="column">
        <GradeRow
          grades={[
            { tone: "again", label: "Again", onSelect: nothing },
            { tone: "fuzzy", label: "Fuzzy", onSelect: nothing },
            { tone: "good", label: "Good", onSelect: nothing },
          ]}
        />
        <GradeRow
          size="wide"
          grades={[
            { tone: "again", label: "Noch einmal wiederholen", onSelect: nothing },
            { tone: "fuzzy", label: "Unsicher", onSelect: nothing },
            { tone: "good", label: "Gewusst", onSelect: nothing },
          ]}
        />
      </Specimen>
      <Specimen name="ManagePage" flow="column">
        <ManagePage>
          <ManagePageTitle>API keys</ManagePageTitle>
          <ManageSection>
            <ManageSectionHeading>Active keys</ManageSectionHeading>
            <ManageList>
              <ManageRow>
                <span>
                  Provider <ManageMeta>· large model</ManageMeta>
                </span>
                <ManageRowActions gap={3}>
                  <ManageWarning>{SAMPLES.deLabel}</ManageWarning>
                  <ManageButton label="Remove" variant="outline" onClick={nothing} />
                </ManageRowActions>
              </ManageRow>
              <ManageRow>
                <span>{SAMPLES.zh}</span>
                <ManageRowActions>
                  <ManageButton label="Set up" />
                </ManageRowActions>
              </ManageRow>
            </ManageList>
          </ManageSection>
          <ManageSection divided>
            <ManageSectionHeading>What a key covers</ManageSectionHeading>
            <ManageHint>One key at a time.</ManageHint>
          </ManageSection>
          <ManageSection divided loading skeletonFields={[{ h: 60 }]} />
          <ManageFootnote>Kept on this computer.</ManageFootnote>
        </ManagePage>
      </Specimen>
      <Specimen name="PageShell">
        <Stage height={220}>
          <PageShell column clipClass="u-abs-fill">
            <PageColumn>The page's content</PageColumn>
          </PageShell>
        </Stage>
      </Specimen>
    </>
  );
}
