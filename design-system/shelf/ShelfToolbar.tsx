/*
 * Lays out the controls above the shelf in a wide or a narrow arrangement of the same parts.
 * `ShelfToolbar` sets the frame and passes the parts to one of two layouts, each of which draws
 * just the parts it was given and has room for. The choices are controlled: a press calls back to
 * the owner, and the new value returns as a prop. The narrow search field is the exception, as it
 * remembers by itself whether it is open.
 */
import type { ReactNode } from "react";
import { LanguageIndex, type LanguageIndexProps } from "../controls/ChipGroup.tsx";
import { IconDropdown } from "../controls/IconDropdown.tsx";
import { PageToolbar } from "../controls/PageToolbar.tsx";
import { flagAttr } from "../foundations/markup.ts";
import { type ShelfSearch, ShelfSearchControls } from "./ShelfSearchControls.tsx";

export interface ShelfChoice {
  /**
   * The language filter passes `count` on with its options; the segments draw the label alone.
   */
  options: readonly { value: string; label: string; count?: number | string }[];
  /**
   * Should equal the value of an option. If none matches, no segment is pressed and the language
   * filter shows the raw value.
   */
  value: string;
  onSelect: (value: string) => void;
}

export interface ShelfRefresh {
  onRefresh: () => void;
  title: string;
  spinning?: boolean;
}

export interface ShelfToolbarParts {
  count?: ReactNode;
  /**
   * Used by the wide layout; the narrow one shows `count` as it is.
   */
  countLoading?: boolean;
  /** The languages to choose from, shown only in the narrow layout. */
  index?: LanguageIndexProps<string>;
  lang?: ShelfChoice;
  /** The ways to sort, shown only in the wide layout. */
  sorts?: ShelfChoice;
  stores?: ShelfChoice;
  refresh?: ShelfRefresh;
  search?: ShelfSearch;
  /** What else stands among the filters. */
  children?: ReactNode;
}

export interface ShelfToolbarProps extends ShelfToolbarParts {
  compact?: boolean;
  paper?: string;
  edge?: "page";
}

export function ShelfToolbar({ compact, paper, edge, ...parts }: ShelfToolbarProps) {
  // The layouts are two component types, so a change of `compact` mounts the controls anew. An
  // opened narrow search field is closed again by that, but its text survives because the owner
  // holds it.
  const Layout = compact ? ShelfToolbarCompact : ShelfToolbarFull;
  return (
    <div
      data-testid="shelf-toolbar"
      className="stb"
      data-compact={flagAttr(compact)}
      data-edge={edge}
      data-paper={paper}
    >
      <Layout {...parts} />
    </div>
  );
}

/**
 * Picks the search fields one by one because `PageToolbar` gets its own shape with a test id;
 * `onAdd` and `addTitle` stay behind.
 */
function ShelfToolbarFull({ count, countLoading, lang, sorts, stores, refresh, search, children }: ShelfToolbarParts) {
  return (
    <PageToolbar
      count={count}
      countLoading={countLoading}
      search={
        search && {
          testId: "bookshelf-search",
          value: search.value,
          onChange: search.onChange,
          placeholder: search.placeholder,
        }
      }
    >
      {lang && <ShelfLanguageFilter {...lang} />}
      {children}
      {sorts && <ShelfSortSegments {...sorts} />}
      {stores && <ShelfSortSegments testId="bookshelf-store" {...stores} />}
      {refresh && <ShelfRefreshButton {...refresh} />}
    </PageToolbar>
  );
}

/**
 * Leaves out the sorting, and passes the whole search object on, so that the upload button can
 * appear beside the field.
 */
function ShelfToolbarCompact({ count, index, lang, stores, refresh, search, children }: ShelfToolbarParts) {
  return (
    <>
      <span className="stb-count">{count}</span>
      {index && <LanguageIndex {...index} />}
      {lang && <ShelfLanguageFilter {...lang} compact />}
      {children}
      {stores && <ShelfSortSegments testId="bookshelf-store" {...stores} />}
      {refresh && <ShelfRefreshButton {...refresh} />}
      {search && <ShelfSearchControls {...search} />}
    </>
  );
}

/**
 * With the value "de" and an option labelled "German", the label is "German"; without such an
 * option it is "de".
 */
export function ShelfLanguageFilter({ options, value, onSelect, compact }: ShelfChoice & { compact?: boolean }) {
  return (
    <IconDropdown
      testId="bookshelf-filter-lang"
      icon="funnel"
      label={options.find((option) => option.value === value)?.label ?? value}
      options={options}
      value={value}
      onChange={onSelect}
      compact={compact}
    />
  );
}

/**
 * Serves for sorting and for stores, told apart by `testId`, which also prefixes each button's id:
 * "bookshelf-store" and "cloud" give "bookshelf-store-cloud". Pressing the active segment calls
 * `onSelect` again with the same value.
 */
export function ShelfSortSegments({
  options,
  value,
  onSelect,
  testId = "bookshelf-sort",
}: ShelfChoice & { testId?: string }) {
  return (
    <div data-testid={testId} className="stb-seg-wrap">
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          data-testid={`${testId}-${option.value}`}
          className="stb-seg corvane-ia"
          data-active={option.value === value}
          data-on={flagAttr(option.value === value)}
          aria-pressed={option.value === value}
          onClick={() => onSelect(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  );
}

/**
 * While it spins, the click handler is gone, so a press can't start a second refresh. `aria-busy`
 * is left out rather than set to false when idle.
 */
export function ShelfRefreshButton({ onRefresh, title, spinning }: ShelfRefresh) {
  return (
    <button
      type="button"
      data-testid="bookshelf-refresh"
      className="stb-refresh-btn corvane-ia"
      title={title}
      aria-label={title}
      aria-busy={spinning || undefined}
      onClick={spinning ? undefined : onRefresh}
    >
      <span className="stb-icon stb-icon-refresh corvane-ia-icon" aria-hidden="true" />
    </button>
  );
}
