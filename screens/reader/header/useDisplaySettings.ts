import { useEffectivePrefs } from "#core/reader/preferences/effectivePrefs.ts";
import { useBookPrefsStore } from "#core/reader/preferences/useBookPrefsStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";

/** Text size and theme as the header shows and changes them. The size is this book's own. */
export function useDisplaySettings() {
  return {
    fontSize: useEffectivePrefs().fontSize,
    setFontSize: useBookPrefsStore((state) => state.setFontSize),
    theme: useReaderStore((state) => state.theme),
    setTheme: useReaderStore((state) => state.setTheme),
  };
}
