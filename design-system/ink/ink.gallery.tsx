/*
 * Shows the ink and recall components side by side with fixed sample data. `Mark`, `Answer` and
 * `Palette` wrap the components that need a page around them or some state to respond to clicks;
 * the others are rendered directly with literal props. Almost all callbacks lead to `nothing`, so
 * the samples show looks and not behaviour. The exceptions are the mode of the answer card and the
 * selected and edited pen colours, which are kept in local state.
 */
import { useState } from "react";
import { usePaper } from "../foundations/PaperContext.ts";
import { Specimen, Stage } from "../gallery/Specimen.tsx";
import { SAMPLES } from "../gallery/samples.ts";
import { InkBar, InkUndoToast } from "./InkBar.tsx";
import { InkMarkView, type InkMarkViewProps } from "./InkMarkView.tsx";
import { InkPad } from "./InkPad.tsx";
import { InkPaletteField } from "./InkPaletteField.tsx";
import { RecallAnswer, type RecallAnswerMode } from "./RecallAnswer.tsx";
import { RecallBar, RecallToast } from "./RecallBar.tsx";
import { RecallDiff } from "./RecallDiff.tsx";
import { RecallField } from "./RecallField.tsx";

/**
 * Fits callbacks of any signature here, since TypeScript lets a function ignore the arguments it
 * is given.
 */
const nothing = () => {};

/**
 * Also places the paragraph in `Mark`, so that text and mark begin at the same point. It has to
 * fit the page of 340 by 110 px: it ends at 320 across and 86 down. The link sample adds a copy at
 * `y` 8, which ends at 34 and so stays clear of the line at 60.
 */
const RECT = { x: 20, y: 60, w: 300, h: 26 };
const LABELS = { select: "Edit this mark", handwritten: "Handwritten note" };
/**
 * One finished stroke with three points and none in progress. The second `InkPad` sets `live`
 * after spreading this, and so draws a second path. As `sheetEvents` is empty, the sheet doesn't
 * react to the pointer.
 */
const SHEET = { strokes: ["M20 20 L60 44 L100 12"], live: null, sheetEvents: {} };

/** A mark on a page of its own, over a line of text. */
function Mark(props: Partial<InkMarkViewProps>) {
  // The props are spread last, so a sample replaces just the defaults it names: the link brings
  // two rects of its own, while the samples without a `mark` stay underlined.
  return (
    <div style={{ position: "relative", width: 340, height: 110 }}>
      <p style={{ position: "absolute", left: RECT.x, top: RECT.y }}>{SAMPLES.de}</p>
      <div className="ink-layer" data-paper={usePaper()}>
        <InkMarkView mark="underline" ink="#c0392b" rects={[RECT]} labels={LABELS} onSelect={nothing} {...props} />
      </div>
    </div>
  );
}

/** The card for an answer. With a status, the handwriting can't be read yet. */
function Answer({ status }: { status?: string }) {
  // The status decides the mode only at the start: a card with one opens on the sheet, where the
  // status can be seen, and the other on the text field. Both can be switched afterwards, as
  // `setMode` is real. Typed text doesn't stay, because the draft is fixed at an empty string.
  const [mode, setMode] = useState<RecallAnswerMode>(status ? "write" : "type");
  return (
    <RecallAnswer
      before="Sie fuhren mit der "
      after=" flussabwärts."
      gapCh={SAMPLES.de.length}
      mode={mode}
      onMode={setMode}
      draft=""
      onDraft={nothing}
      sheet={{ ...SHEET, recognized: "Donau", status, onClear: nothing }}
      compact={status !== undefined}
      busy={status !== undefined}
      labels={{
        type: "Type",
        write: "Write",
        placeholder: "Type the word",
        readsAs: "Reads as",
        clear: "Clear",
        cancel: "Cancel",
        save: "Check",
      }}
      onCancel={nothing}
      onSave={nothing}
    />
  );
}

function Palette() {
  // Editing goes through `with`, which returns a new array, so React notices the change. It throws
  // for an index outside the array.
  const [colors, setColors] = useState(["#302c28", "#c0392b", "#002fa7", "#e8c547"]);
  // An index and not a colour, so the selection survives an edit of that colour. It stays within
  // the four entries because adding and removing do nothing here, and `colors[selected]!` relies
  // on that.
  const [selected, setSelected] = useState(1);
  return (
    <InkPaletteField
      colors={colors}
      selected={selected}
      current={colors[selected]!}
      canAdd
      canRemove
      labels={{ label: "Pen colors", hint: "4 of 10", add: "Add a color", remove: "Remove this color" }}
      sample="Regenschirm"
      onSelect={setSelected}
      onEdit={(color) => setColors(colors.with(selected, color))}
      onAdd={nothing}
      onRemove={nothing}
    />
  );
}

export default function Ink() {
  // The two samples with a `selection` differ on purpose: the link has a picked part 60 px wide
  // and no callbacks for note and look-up, the underline has both callbacks and an empty `pick`.
  // In the `RecallDiff` sample each `op` occurs, and "3 off" matches its one "miss", one "sub" and
  // one "extra".
  return (
    <>
      <Specimen name="InkPaletteField" flow="column">
        <Palette />
      </Specimen>
      <Specimen name="InkMarkView" flow="column">
        <Mark mark="circle" noted onOpen={nothing} />
        <Mark mark="highlight" washes={[{ d: "M27 73 L313 74", w: 20 }]} />
        <Mark
          mark="link"
          rects={[{ ...RECT, y: 8 }, RECT]}
          selection={{
            ends: { start: true, end: true },
            pick: [{ ...RECT, w: 60 }],
            colors: ["#302c28", "#c0392b"],
            onColor: nothing,
            onHandleDown: nothing,
            onDelete: nothing,
            labels: { note: "Note", lookUp: "Look up", remove: "Delete" },
          }}
        />
        <Mark
          selection={{
            ends: { start: true, end: true },
            pick: [],
            colors: ["#302c28", "#c0392b"],
            onColor: nothing,
            onHandleDown: nothing,
            onNote: nothing,
            onLookup: nothing,
            onDelete: nothing,
            labels: { note: "Note", lookUp: "Look up", remove: "Delete" },
          }}
        />
        <Mark
          recall={{
            hidden: true,
            answer: "Donau",
            onReveal: nothing,
            onEye: nothing,
            labels: { cover: "Write the word", look: "Check", show: "Show this word", hide: "Cover this word" },
          }}
        />
      </Specimen>
      <Specimen name="Bars over the page">
        <Stage height={200}>
          <InkBar
            tool="highlighter"
            colors={["#302c28", "#c0392b"]}
            value="#c0392b"
            labels={{ pen: "Pen", highlighter: "Highlighter", done: "Done" }}
            onTool={nothing}
            onColor={nothing}
            onDone={nothing}
          />
          <InkUndoToast labels={{ deleted: "Mark deleted", undo: "Undo" }} onUndo={nothing} />
        </Stage>
        <Stage height={200}>
          <RecallBar
            label="Recall"
            count="2 / 12"
            doneLabel="Check"
            place="top"
            onDone={nothing}
            onClose={nothing}
            closeLabel="Close"
          />
          <RecallToast text="All written" checkLabel="Check" place="bottom" onCheck={nothing} />
        </Stage>
      </Specimen>
      <Specimen name="InkPad" flow="column">
        <InkPad
          {...SHEET}
          quote={SAMPLES.zh}
          ink="#c0392b"
          labels={{ clear: "Clear", cancel: "Cancel", done: "Done" }}
          onClear={nothing}
          onCancel={nothing}
          onDone={nothing}
        />
        <InkPad
          {...SHEET}
          live="M20 60 L100 60"
          compact
          quote={SAMPLES.fr}
          ink="#002fa7"
          labels={{ clear: "Clear", cancel: "Cancel", done: "Done" }}
          onClear={nothing}
          onCancel={nothing}
          onDone={nothing}
        />
      </Specimen>
      <Specimen name="RecallAnswer" flow="column">
        <Answer />
        <Answer status="Getting ready…" />
      </Specimen>
      <Specimen name="RecallDiff">
        <RecallDiff
          label="You wrote"
          chars={[
            { ch: "H", op: "same" },
            { ch: "u", op: "miss" },
            { ch: "n", op: "same" },
            { ch: "t", op: "sub" },
            { ch: "h", op: "extra" },
          ]}
          distance="3 off"
          exact={false}
        />
      </Specimen>
      <Specimen name="RecallField" flow="column">
        <RecallField
          label="What is covered"
          hint="Words due for review are covered in every book."
          rows={[
            { kind: "circle", label: "Circles", checked: true },
            { kind: "vocab", label: SAMPLES.deLabel, checked: false },
          ]}
          onToggle={nothing}
        />
      </Specimen>
    </>
  );
}
