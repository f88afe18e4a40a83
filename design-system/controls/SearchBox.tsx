import { usePaper } from "../foundations/PaperContext.ts";

export interface SearchBoxProps {
  testId?: string;
  value: string;
  onChange: (value: string) => void;
  placeholder: string;
  variant?: string;
}

export function SearchBox({ testId, value, onChange, placeholder, variant }: SearchBoxProps) {
  return (
    <div data-testid="search-box" className="search-box" data-paper={usePaper()} data-variant={variant}>
      <span className="search-box-icon" aria-hidden="true" />
      <input
        type="text"
        data-testid={testId}
        className="search-box-input"
        placeholder={placeholder}
        aria-label={placeholder}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
    </div>
  );
}
