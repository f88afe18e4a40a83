import { usePaper } from "../foundations/PaperContext.ts";

/** The backend takes no address that carries a whole pasted page, and nothing that is searched for is longer. */
const SEARCH_MAX_CHARS = 200;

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
        maxLength={SEARCH_MAX_CHARS}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
    </div>
  );
}
