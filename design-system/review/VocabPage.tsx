import type { ReactNode } from "react";
import { type DropdownOption, IconDropdown } from "../controls/IconDropdown.tsx";
import { usePaper } from "../foundations/PaperContext.ts";
import { SKELETON_HOST_CLASS, Skeleton } from "../foundations/Skeleton.tsx";

export const VOCAB_EMPTY_ICON_CLASS = "vocab-empty-icon";
const PLACEHOLDERS = 4;

export function VocabPage({ children }: { children?: ReactNode }) {
  return (
    <div data-testid="vocab-page" className="vocab-page" data-paper={usePaper()}>
      <main className="vocab-page-main">{children}</main>
    </div>
  );
}

interface VocabLanguageFilterProps {
  loading?: boolean;
  allLabel: string;
  options: readonly DropdownOption<string>[];
  value: string;
  open: boolean;
  onToggle: () => void;
  onSelect: (value: string) => void;
}

export function VocabLanguageFilter({ allLabel, options, onSelect, ...dropdown }: VocabLanguageFilterProps) {
  return (
    <IconDropdown
      testId="vocab-filter-lang"
      icon="funnel"
      label={allLabel}
      options={[{ value: "all", label: allLabel }, ...options]}
      onChange={onSelect}
      {...dropdown}
    />
  );
}

interface VocabTitleRowProps {
  title: string;
  stats?: ReactNode;
  filter?: ReactNode;
  reviewLabel?: string;
  onReview: () => void;
}

export function VocabTitleRow({ title, stats, filter, reviewLabel, onReview }: VocabTitleRowProps) {
  return (
    <>
      <div className="vocab-title-row">
        <h1 className="vocab-title">{title}</h1>
        {stats}
        {filter}
        {reviewLabel && (
          <button type="button" className="vocab-review-btn corvane-ia" onClick={onReview}>
            {reviewLabel}
          </button>
        )}
      </div>
      <hr className="vocab-rule" />
    </>
  );
}

export function VocabStats({ label }: { label: string }) {
  return <span className="vocab-stats">{label}</span>;
}

export function VocabBookGrid({ children }: { children: ReactNode }) {
  return <div className="vocab-book-grid">{children}</div>;
}

export function VocabBookGridSkeleton() {
  return (
    <VocabBookGrid>
      {Array.from({ length: PLACEHOLDERS }, (_, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: placeholders are nothing but their place
        <div key={place} className={SKELETON_HOST_CLASS}>
          <Skeleton size="card" />
        </div>
      ))}
    </VocabBookGrid>
  );
}

interface VocabEmptyProps {
  /** Carries `VOCAB_EMPTY_ICON_CLASS`. */
  icon: ReactNode;
  message: string;
  hint: string;
}

export function VocabEmpty({ icon, message, hint }: VocabEmptyProps) {
  return (
    <div className="vocab-empty">
      {icon}
      <p className="vocab-empty-message">{message}</p>
      <p className="vocab-empty-hint">{hint}</p>
    </div>
  );
}

/** Keeps the place of a screen that is being loaded. */
export function VocabPagePlaceholder() {
  return <div className="vocab-page" />;
}
