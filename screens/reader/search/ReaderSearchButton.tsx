import { useT } from "#core/base/locale/translate.ts";
import { ReaderHeaderIconButton } from "../header/ReaderHeaderIconButton.tsx";
import { openSearch } from "./openSearch.ts";

export function ReaderSearchButton() {
  return (
    <span className="u-contents" data-tour-target="search-btn">
      <ReaderHeaderIconButton
        icon="search"
        title={useT()("search.placeholder")}
        testId="search-btn"
        onClick={openSearch}
      />
    </span>
  );
}
