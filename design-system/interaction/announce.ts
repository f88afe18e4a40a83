import { createElement, useEffect } from "react";

/** Where a screen reader listens. Stands once in the window, and is there before it has anything to say. */
export const Announcements = () => createElement("output", { className: "sr-only", "data-announcements": "" });

/** Has a screen reader say what others see appear. `language` is that of the text, if it isn't the interface's. */
export function announce(text: string, language = ""): void {
  const place = document.querySelector<HTMLElement>("[data-announcements]");
  if (!place) return;
  place.lang = language || document.documentElement.lang;
  place.textContent = text;
}

/** Announces each new text, and nothing as long as there is none. */
export function useAnnounced(text: string | null | undefined, language?: string): void {
  useEffect(() => {
    if (text) announce(text, language);
  }, [text, language]);
}
