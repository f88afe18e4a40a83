/*
 * Shows the reader's components side by side with fixed sample props, so that their states can be
 * seen without a book or a reading session. The one piece of state is the paragraph text: it goes
 * into the first editor as `text` and comes back through `onTextChange`. The other handlers are
 * one shared function that does nothing, so pressing a sample button changes nothing in this
 * component.
 */
import { useState } from "react";
import { Button } from "../foundations/Button.tsx";
import { iconUrlFor } from "../foundations/icons.ts";
import { Specimen, Stage } from "../gallery/Specimen.tsx";
import { SAMPLES } from "../gallery/samples.ts";
import { FloatingBar, FloatingBarButton, FloatingBarPrompt } from "./FloatingBar.tsx";
import { ParagraphFixEditor } from "./ParagraphFixEditor.tsx";
import { ReaderMenuItem, ReaderMenuSurface } from "./ReaderMenuSurface.tsx";
import { PaginationProgress, ReaderError, ReaderSkeleton } from "./ReaderStates.tsx";
import { SelectionToolbar, SelectionToolbarButton } from "./SelectionToolbar.tsx";
import { TocStageBar } from "./TocStageBar.tsx";

/**
 * Fills the handler props that need a function. In the second editor it is also `onTextChange`,
 * which keeps that editor's `text` at the empty string whatever is typed.
 */
const nothing = () => {};

/**
 * States that exclude each other get a sample each: the editor once with `fixing` and once with
 * `repaginating`, the floating bar with and without `anchor`, the menu with and without a user.
 * The toolbar's disabled button has no `onClick`, so that prop may be left out there.
 */
export default function Reader() {
  // The sample holds a word broken at a line end, "unruhi-" and "gen", to give the quick fix for
  // broken words something to refer to. The counts and the `diff` of the editor are literals: they
  // don't follow this text, so editing it leaves "132 → 130" as it is.
  const [text, setText] = useState(
    "Als Gregor Samsa eines Morgens aus unruhi-\ngen Träumen erwachte, fand er sich in seinem Bett zu einem ungeheueren Ungeziefer verwandelt.",
  );
  // Only the first editor is held to a width of 620 pixels. The second leaves out the quick fixes,
  // the footnote and the close icon, and passes empty strings for the title and the button labels,
  // because those props are required even while the pages are being set anew.
  return (
    <>
      <Specimen name="ParagraphFixEditor" flow="column">
        <div style={{ maxWidth: 620 }}>
          <ParagraphFixEditor
            fixing
            repaginating={false}
            title="Fix this paragraph"
            diff="132 → 130"
            text={text}
            onTextChange={setText}
            quickFixes={[
              { label: "Join broken words", count: 1, go: nothing },
              { label: "Zeilenumbrüche entfernen", count: 2, go: nothing },
              { label: "Reset", go: nothing, quiet: true },
            ]}
            footnote="Only this copy of the book changes."
            cancelLabel="Cancel"
            saveLabel="Save"
            closeIconUrl={iconUrlFor("x")}
            onClose={nothing}
            onSave={nothing}
          />
        </div>
        <div>
          <ParagraphFixEditor
            fixing={false}
            repaginating
            toastLabel="Saved. Pages are being set anew…"
            title=""
            text=""
            onTextChange={nothing}
            cancelLabel=""
            saveLabel=""
            onClose={nothing}
            onSave={nothing}
          />
        </div>
      </Specimen>
      <Specimen name="SelectionToolbar, TocStageBar">
        <SelectionToolbar>
          <SelectionToolbarButton tone="accent" icon="search" label="Analyse" onClick={nothing} />
          <SelectionToolbarButton tone="plain" icon="sticky-note" label="Note" onClick={nothing} divided />
          <SelectionToolbarButton tone="plain" icon="pencil" label="Исправить" onClick={nothing} divided />
          <SelectionToolbarButton tone="plain" label="Off" disabled divided />
        </SelectionToolbar>
        <TocStageBar
          quote={`${SAMPLES.fr}, ${SAMPLES.de}`}
          confirmLabel="Add chapter"
          confirmIconUrl={iconUrlFor("plus")}
          dismissIconUrl={iconUrlFor("x")}
          dismissLabel="Dismiss"
          onConfirm={nothing}
          onCancel={nothing}
        />
      </Specimen>
      <Specimen name="FloatingBar">
        <Stage height={260}>
          <FloatingBar anchor="top" badge="+1 · −0 · ✎2">
            <FloatingBarPrompt text="Drag across text to add a chapter" />
            <FloatingBarButton onClick={nothing}>Cancel</FloatingBarButton>
            <FloatingBarButton tone="primary" onClick={nothing}>
              Save
            </FloatingBarButton>
          </FloatingBar>
          <FloatingBar>
            <FloatingBarPrompt text="Textstelle wählen" />
            <FloatingBarButton tone="primary" busy onClick={nothing}>
              Speichern
            </FloatingBarButton>
          </FloatingBar>
        </Stage>
      </Specimen>
      <Specimen name="ReaderMenuSurface">
        <ReaderMenuSurface testId="menu" userName="Anna" email="anna@example.org">
          <ReaderMenuItem testId="toc" icon="list" label="Inhaltsverzeichnis" onClick={nothing} />
          <ReaderMenuItem testId="chat" icon="message-circle" label="Ask the book" badge="App" onClick={nothing} />
        </ReaderMenuSurface>
        <ReaderMenuSurface testId="nameless">
          <ReaderMenuItem testId="toc" icon="list" label="Contents" onClick={nothing} />
        </ReaderMenuSurface>
      </Specimen>
      <Specimen name="Reader states">
        <Stage>
          <div style={{ padding: 32 }}>
            <ReaderSkeleton progress={<PaginationProgress percent={42} />} />
          </div>
        </Stage>
        <Stage>
          <ReaderError
            title="The book could not be opened"
            detail="Its text is neither on this computer nor could it be loaded from your account."
            action={<Button variant="primary">Try again</Button>}
          />
        </Stage>
      </Specimen>
    </>
  );
}
