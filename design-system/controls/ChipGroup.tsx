import { flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";

export interface ChipGroupProps<Value extends string> {
  testid: string;
  options: readonly { value: Value; label: string; count?: number | string }[];
  value: Value | null;
  onChange: (value: Value) => void;
}

export function ChipGroup<Value extends string>({ testid, options, value, onChange }: ChipGroupProps<Value>) {
  return (
    <div data-testid="chip-group" data-instance={testid} className="chip-group" data-paper={usePaper()}>
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          data-testid={`${testid}-${option.value}`}
          className="chip corvane-ia"
          data-active={flagAttr(option.value === value)}
          aria-pressed={option.value === value}
          onClick={() => onChange(option.value)}
        >
          {option.label}
          {option.count ? <span className="chip-n">{option.count}</span> : null}
        </button>
      ))}
    </div>
  );
}

export interface LanguageIndexProps<Value extends string> extends Omit<ChipGroupProps<Value>, "testid"> {
  testId?: string;
}

export function LanguageIndex<Value extends string>({
  testId = "language-index",
  ...choice
}: LanguageIndexProps<Value>) {
  return (
    <div className="u-contents" data-testid="language-index">
      <ChipGroup testid={testId} {...choice} />
    </div>
  );
}
