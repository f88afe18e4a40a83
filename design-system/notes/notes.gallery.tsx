/*
 * Shows the note components in the gallery with sample data, in the variants that differ most.
 * `Book` wraps the notebook with default props and keeps the `view` that the notebook itself
 * leaves to its caller, so turning between index and notes works here. The other callbacks do
 * nothing.
 */
import { useState } from "react";
import { Icon } from "../foundations/Icon.tsx";
import { Specimen } from "../gallery/Specimen.tsx";
import { BOOKS, SAMPLES } from "../gallery/samples.ts";
import { NoteBook, type NoteBookProps } from "./NoteBook.tsx";
import { NoteLeaf } from "./NoteLeaf.tsx";
import { NoteShelfCard, NoteShelfCardFrame, NoteShelfEmpty, NoteShelfLoading } from "./NoteShelfCard.tsx";
import { NoteVolume } from "./NoteVolume.tsx";

/**
 * Fills the callbacks that a component requires but a specimen has no use for.
 */
const nothing = () => {};
const rows = [
  { k: "Notes", v: "24" },
  { k: "Books", v: "3" },
  { k: "Years", v: "2022–2023–2025" },
];
/**
 * The number comes from the place in the list, "01" and "02" here. The fixed zero is right for up
 * to nine notes; a tenth would become "010".
 */
const notes = [
  { quote: "Als Gregor Samsa eines Morgens aus unruhigen Träumen erwachte", body: `${SAMPLES.de}: how long!` },
  { quote: SAMPLES.zh, body: SAMPLES.ja },
].map((note, at) => ({ ...note, num: `0${at + 1}`, cite: "Die Verwandlung · Page 3", date: "1/2/2027" }));

/**
 * The props are spread last, so a specimen can replace any default. One that passes `view` fixes
 * it: the buttons still set the state, but the notebook no longer shows it.
 */
function Book(props: Partial<NoteBookProps>) {
  // With `nav` "swipe" the chevron sets "leaf", and the index button of the next bar sets "index"
  // again.
  const [view, setView] = useState<"index" | "leaf">("index");
  return (
    <NoteBook
      title="German"
      meta="2 books · 24 notes"
      backLabel="Note wall"
      indexLabel="Index"
      folio="Page 1 / 12"
      flipHint="Swipe left for the pages"
      prevLabel="Prev"
      nextLabel="Next"
      view={view}
      nav="buttons"
      ruling="横线"
      pagerOn
      canPrev
      canNext
      index={notes.map(({ num, quote }, at) => ({
        num,
        title: quote,
        page: "Page 1",
        current: at === 0,
        onGo: nothing,
      }))}
      notes={notes}
      onBack={nothing}
      onToIndex={() => setView("index")}
      onToLeaf={() => setView("leaf")}
      onPrev={nothing}
      onNext={nothing}
      {...props}
    />
  );
}

export default function Notes() {
  // The volumes at scale 0.56 are below 1 and so get the compact form, and their `spec` takes the
  // place of books and table. The first leaf gives no `num`, which shows the number by place,
  // "01", and no head. The blue card goes without a body to show a card with only a quote. The
  // fallbacks to an empty string are needed because an element read by index may be undefined.
  return (
    <>
      <Specimen name="NoteVolume">
        <NoteVolume
          name="Deutsch"
          num="01"
          subtitle="Notes"
          books={BOOKS}
          rows={rows}
          side="corvane · notebook · 2022"
          onOpen={nothing}
          onEnter={nothing}
          onLeave={nothing}
        />
        <NoteVolume name="日本語" num="02" subtitle="Notes" books={BOOKS.slice(0, 1)} rows={rows} hot />
        <NoteVolume name="Nederlands" num="03" subtitle="Notes" spec="24 · 3" scale={0.56} />
        <NoteVolume name="한국어" num="04" subtitle="Notes" spec="24 · 3" scale={0.56} hot openAngle={20} />
      </Specimen>
      <Specimen name="NoteBook" flow="column">
        <Book spread />
        <Book nav="swipe" size="fill" ruling="波点" />
        <Book sheet ruling="方格" />
        <Book sheet view="leaf" loading />
      </Specimen>
      <Specimen name="NoteLeaf">
        <NoteLeaf entries={[{ title: SAMPLES.fr, body: SAMPLES.ko, cite: "Page 3" }]} />
        <NoteLeaf kicker="German" folio="Page 1 / 12" entries={notes.map((note) => ({ ...note, title: note.quote }))} />
      </Specimen>
      <Specimen name="NoteShelfCard" flow="column">
        <NoteShelfCardFrame>
          {["yellow", "green", "blue", "pink"].map((tone) => (
            <NoteShelfCard
              key={tone}
              highlight={notes[0]?.quote ?? ""}
              body={tone === "blue" ? undefined : SAMPLES.de}
              bookTitle={BOOKS[9]?.title ?? ""}
              languageLabel="German"
              pageLabel="p.12"
              render={(className, content) => (
                <a href="#notes" className={className} data-tone={tone}>
                  {content}
                </a>
              )}
            />
          ))}
        </NoteShelfCardFrame>
        <NoteShelfLoading />
        <NoteShelfEmpty icon={<Icon name="sticky-note" size={24} />} label="No notes yet." />
      </Specimen>
    </>
  );
}
