import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { SearchBar } from "./SearchBar.tsx";

export function SearchPanelMount() {
  return useReaderStore((state) => state.searchOpen) && <SearchBar />;
}
