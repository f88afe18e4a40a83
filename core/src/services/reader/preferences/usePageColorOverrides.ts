/*
 * Writes the chosen colour for the current theme into CSS custom properties on the root element,
 * and takes them off again when the theme or colour changes.
 */
import { useLayoutEffect } from "react";
import { useReaderStore } from "../useReaderStore.ts";
import { useReadingPrefsStore } from "./useReadingPrefsStore.ts";

const PAGE_COLORS = { light: ["--brand-page"], dark: ["--night-page", "--night-phone-page"] } as const;

/** Gives the whole window the paper colour that was chosen for all books. */
export function usePageColorOverrides(): void {
  const theme = useReaderStore((state) => state.theme);
  const color = useReadingPrefsStore(({ prefs }) =>
    theme === "dark" ? prefs.readerBgColorDark : prefs.readerBgColorLight,
  );
  useLayoutEffect(() => {
    const { style } = document.documentElement;
    if (!color) return;
    for (const property of PAGE_COLORS[theme]) style.setProperty(property, color);
    // The cleanup keeps the theme it was set up with, so going from dark to light removes both
    // night properties.
    return () => {
      for (const property of PAGE_COLORS[theme]) style.removeProperty(property);
    };
  }, [theme, color]);
}
