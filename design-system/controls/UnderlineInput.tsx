import { usePaper } from "../foundations/PaperContext.ts";

export interface UnderlineInputProps {
  value: string;
  onChange: (value: string) => void;
  onEnter: () => void;
  ariaLabel?: string;
}

/** Letters on a line: what is typed stands there as text, an input without size catches the keys. */
export function UnderlineInput({ value, onChange, onEnter, ariaLabel }: UnderlineInputProps) {
  return (
    <label data-testid="underline-input" className="underline-input" data-paper={usePaper()}>
      <span className="underline-input-text">{value}</span>
      <span className="underline-input-caret" aria-hidden="true" />
      <input
        // biome-ignore lint/a11y/noAutofocus: the whole screen is about this answer
        autoFocus
        type="text"
        className="underline-input-key-catcher"
        aria-label={ariaLabel}
        autoComplete="off"
        autoCapitalize="off"
        spellCheck={false}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={(event) => {
          if (event.key === "Enter" && !event.nativeEvent.isComposing) onEnter();
        }}
      />
    </label>
  );
}
