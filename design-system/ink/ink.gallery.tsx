import { useState } from "react";
import { usePaper } from "../foundations/PaperContext.ts";
import { Specimen } from "../gallery/Specimen.tsx";
import { SAMPLES } from "../gallery/samples.ts";
import { InkMarkView, type InkMarkViewProps } from "./InkMarkView.tsx";
import { InkPad } from "./InkPad.tsx";
import { InkPaletteField } from "./InkPaletteField.tsx";
import { RecallAnswer, type RecallAnswerMode } from "./RecallAnswer.tsx";
import { RecallDiff } from "./RecallDiff.tsx";
import { RecallField } from "./RecallField.tsx";

const nothing = () => {};

const RECT = { x: 20, y: 60, w: 300, h: 26 };
const LABELS = { select: "Edit this mark", handwritten: "Handwritten note" };
const SHEET = { strokes: ["M20 20 L60 44 L100 12"], live: null, sheetEvents: {} };

/** On a page of its own, with a line of text under it. */
function Mark(props: Partial<InkMarkViewProps>) {
  return (
    <div style={{ position: "relative", width: 340, height: 110 }}>
      <p style={{ position: "absolute", left: RECT.x, top: RECT.y }}>{SAMPLES.de}</p>
      <div className="ink-layer" data-paper={usePaper()}>
        <InkMarkView mark="underline" ink="#c0392b" rects={[RECT]} labels={LABELS} onSelect={nothing} {...props} />
      </div>
    </div>
  );
}

function Answer() {
  const [mode, setMode] = useState<RecallAnswerMode>("type");
  return (
    <RecallAnswer
      before="Sie fuhren mit der "
      after=" flussabwärts."
      gapCh={SAMPLES.de.length}
      mode={mode}
      onMode={setMode}
      draft=""
      onDraft={nothing}
      sheet={{ ...SHEET, recognized: "Donau", onClear: nothing }}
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
  const [colors, setColors] = useState(["#302c28", "#c0392b", "#002fa7", "#e8c547"]);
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
  return (
    <>
      <Specimen name="InkPaletteField" flow="column">
        <Palette />
      </Specimen>
      <Specimen name="InkMarkView" flow="column">
        <Mark mark="circle" noted onOpen={nothing} />
        <Mark mark="highlight" washes={[{ d: "M27 73 L313 74", w: 20 }]} />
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
      </Specimen>
      <Specimen name="RecallAnswer" flow="column">
        <Answer />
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
