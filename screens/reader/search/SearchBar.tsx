import { useT } from "#core/base/locale/translate.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { SlidePanel } from "#design/dialogs/SlidePanel.tsx";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { LongList } from "#design/interaction/LongList.tsx";
import { useOpenerFocus } from "#design/interaction/useOpenerFocus.ts";
import {
  SearchCountLabel,
  SearchField,
  SearchOverlay,
  SearchOverlayList,
  SearchResultItem,
} from "#design/reader/SearchOverlay.tsx";
import { ShelfSkeletonList } from "#design/shelf/BookshelfLoading.tsx";
import { SEARCH_PANEL } from "./openSearch.ts";
import "./search.css";
import { useSearchBar } from "./useSearchBar.ts";

/** The height of a match on two lines, in px. */
const RESULT_HEIGHT = 84;

/** Search in the open book. */
export function SearchBar() {
  const t = useT();
  const search = useSearchBar();
  useOpenerFocus();
  const language = useReaderStore((state) => state.book?.language);
  const { query, matches, current, jumpTo, close } = search;
  return (
    <search className="el-search-mount" onKeyDown={({ key }) => key === "Escape" && close()}>
      <SearchOverlay size={useCompact() ? "full" : undefined} tourKey="search" paper={usePaper() ?? "light"}>
        <SlidePanel testId={SEARCH_PANEL}>
          <SearchField
            inputRef={search.inputRef}
            query={query}
            onQueryChange={search.setQuery}
            placeholder={t("search.placeholder")}
            countLabel={search.countLabel}
            labels={{ prev: t("common.prev"), next: t("common.next"), close: t("common.close") }}
            onPrev={() => jumpTo(current - 1)}
            onNext={() => jumpTo(current + 1)}
            onClose={close}
          />
          {search.isSearching && (
            <div className="search-waiting">
              <ShelfSkeletonList count={3} />
            </div>
          )}
          {!search.isSearching && matches.length === 0 && <SearchEmptyState query={query} />}
          {!search.isSearching && matches.length > 0 && (
            <SearchOverlayList>
              <SearchCountLabel label={t("search.resultCount", { count: matches.length })} />
              <LongList
                key={query}
                items={[...matches.entries()]}
                itemHeight={RESULT_HEIGHT}
                shown={current}
                renderItem={([position, { firstSentenceIdx, context, matchOffsets, firstPage, hitCount }]) => (
                  <li key={firstSentenceIdx}>
                    <SearchResultItem
                      snippet={context}
                      language={language}
                      matchOffsets={matchOffsets}
                      sourceLabel={t("notes.page", { page: firstPage ?? "…" })}
                      hitCount={hitCount}
                      active={position === current}
                      onSelect={() => {
                        jumpTo(position);
                        close();
                      }}
                    />
                  </li>
                )}
              />
            </SearchOverlayList>
          )}
        </SlidePanel>
      </SearchOverlay>
    </search>
  );
}

function SearchEmptyState({ query }: { query: string }) {
  const t = useT();
  return (
    <div className="search-empty" data-testid="search-empty">
      {query !== "" && <p className="search-empty-title">{t("search.noMatches", { query })}</p>}
      <p>{t(query === "" ? "search.typeHint" : "search.noMatchesHint")}</p>
    </div>
  );
}
