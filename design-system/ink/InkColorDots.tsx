import { ColorDots } from "../controls/ColorDots.tsx";

export interface InkColorDotsProps {
  colors: readonly string[];
  /** The chosen colour, which the palette may no longer have. */
  value: string;
  onColor: (color: string) => void;
  testIdPrefix: string;
  compact?: boolean;
}

/** The palette, in the bars of ink. A palette may hold a colour twice, so its places are the keys. */
export function InkColorDots({ colors, value, onColor, testIdPrefix, compact }: InkColorDotsProps) {
  const selected = colors.indexOf(value);
  return (
    <ColorDots
      compact={compact}
      testIdPrefix={testIdPrefix}
      options={colors.map((color, at) => ({ key: String(at), color }))}
      selectedKey={selected < 0 ? null : String(selected)}
      onSelect={(key) => onColor(colors[Number(key)] ?? value)}
    />
  );
}
