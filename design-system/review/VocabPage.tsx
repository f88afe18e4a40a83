/*
 * Provides the frame of the vocabulary page and the parts that fill it: top bar, title row,
 * language filter, book grid with its placeholders, and the empty state. `VocabPage` puts its
 * children into the main area and adds a header only on request. The parts keep no state; whether
 * the filter is open and what is chosen come from the caller, who is told of changes through
 * callbacks.
 */
import type { ReactNode } from "react";
import { type DropdownOption, IconDropdown } from "../controls/IconDropdown.tsx";
import { usePaper } from "../foundations/PaperContext.ts";
import { SKELETON_HOST_CLASS, Skeleton } from "../foundations/Skeleton.tsx";
import { useInAppLink } from "../interaction/useInAppLink.ts";

/**
 * Exported because `VocabEmpty` doesn't set it: the caller puts it on the icon it passes in.
 */
export const VOCAB_EMPTY_ICON_CLASS = "vocab-empty-icon";
/**
 * How many cards the grid skeleton shows while the real number of books is unknown to it.
 */
const PLACEHOLDERS = 4;

interface VocabPageProps {
  /** Whether the page has a header of its own, where the top bar of Home is missing. */
  ownHeader?: boolean;
  backLabel?: string;
  userMenu?: ReactNode;
  children?: ReactNode;
}

/**
 * `backLabel` and `userMenu` reach the page only through the header, so without `ownHeader` they
 * are ignored.
 */
export function VocabPage({ ownHeader, backLabel = "", userMenu, children }: VocabPageProps) {
  return (
    <div data-testid="vocab-page" className="vocab-page" data-paper={usePaper()}>
      {ownHeader && <VocabHeader backLabel={backLabel} userMenu={userMenu} />}
      <main className="vocab-page-main">{children}</main>
    </div>
  );
}

/**
 * Both links lead to "/": the brand and the back link differ in look and content, not in target.
 */
function VocabHeader({ backLabel, userMenu }: Pick<VocabPageProps, "backLabel" | "userMenu">) {
  return (
    <div data-testid="vocab-header" className="u-contents">
      <VocabTopBar
        brandLink={
          <VocabBrandLink href="/">
            <VocabBrandMark />
          </VocabBrandLink>
        }
        backLink={<VocabBackLink href="/">{backLabel}</VocabBackLink>}
        userMenu={userMenu}
      />
    </div>
  );
}

interface VocabTopBarProps {
  brandLink: ReactNode;
  backLink: ReactNode;
  userMenu?: ReactNode;
}

/**
 * Takes its links as finished elements, so a caller can use the same bar with other targets than
 * `VocabHeader` does.
 */
export function VocabTopBar({ brandLink, backLink, userMenu }: VocabTopBarProps) {
  return (
    <header data-testid="vocab-top-bar" className="vocab-top-bar">
      {brandLink}
      <div className="vocab-top-bar-actions">
        {backLink}
        {userMenu}
      </div>
    </header>
  );
}

interface VocabLinkProps {
  href: string;
  children: ReactNode;
}

export function VocabBrandLink({ href, children }: VocabLinkProps) {
  return (
    <a className="vocab-brand-link corvane-ia" {...useInAppLink(href)}>
      {children}
    </a>
  );
}

export function VocabBackLink({ href, children }: VocabLinkProps) {
  return (
    <a className="vocab-back-link corvane-ia" {...useInAppLink(href)}>
      {children}
    </a>
  );
}

/**
 * The logo has an empty `alt` because the name stands next to it as text; a screen reader would
 * otherwise read it twice.
 */
export function VocabBrandMark() {
  return (
    <>
      <img className="vocab-brand-logo" src="/logo-icon.png" alt="" />
      <span data-testid="shell-brand" className="vocab-brand-word">
        CORVANE
      </span>
      <span className="vocab-brand-beta">BETA</span>
    </>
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

/**
 * Puts an entry with the value "all" before the given options, so [de] becomes [all, de]. The
 * value "all" is therefore taken: no option may use it, and callers pass it as `value` to show
 * that nothing is filtered. The remaining props are spread last, so a prop added to the interface
 * goes on to the dropdown and would override one set above.
 */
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
  /**
   * Missing or empty, there is no review button; `onReview` is required all the same.
   */
  reviewLabel?: string;
  onReview: () => void;
}

/**
 * The rule under the row belongs to it, so the row returns two siblings rather than one wrapped
 * element.
 */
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

/**
 * Uses the same grid as the real books, so the placeholders take their layout from it. The index
 * can serve as the key because the list never changes its length or order.
 */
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
  /**
   * Stands under the message in a paragraph of its own, which is rendered even for an empty
   * string.
   */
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
