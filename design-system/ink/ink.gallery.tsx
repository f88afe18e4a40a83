import { useState } from "react";
import { Specimen } from "../gallery/Specimen.tsx";
import { SAMPLES } from "../gallery/samples.ts";
import { InkPaletteField } from "./InkPaletteField.tsx";
import { RecallField } from "./RecallField.tsx";

const nothing = () => {};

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
