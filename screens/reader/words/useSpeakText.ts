/*
 * Speaks a text through the platform's speech where it has one, and otherwise through the
 * browser's speech synthesis. The hook holds one function that ends the running speech: while it
 * is set, a toggle stops instead of starting again. Both ways of speaking report back through the
 * same callback, which clears that function and the speaking state together. Leaving the component
 * ends the speech too.
 */
import { type SyntheticEvent, useEffect, useRef, useState } from "react";
import { analytics } from "#core/base/analytics/analytics.ts";
import { TtsFail, TtsPlay } from "#core/base/analytics/analyticsEvents.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { platform } from "#core/base/registry/platform.ts";

/** A word that is being learned is spoken a little slowly. */
const SPEECH_RATE = 0.85;

/** The errors that are worth telling. Others only say that speaking was stopped. */
const KNOWN_SPEECH_ERRORS: readonly string[] = [
  "not-allowed",
  "synthesis-failed",
  "synthesis-unavailable",
  "language-unavailable",
  "voice-unavailable",
  "audio-busy",
  "audio-hardware",
  "network",
];

/**
 * A language without an entry is used as it is: "de" becomes "de-DE", while "fr" stays "fr".
 */
const LOCALES: Readonly<Record<string, string>> = { de: "de-DE", en: "en-US" };

/** Speaks a single word by the system's own voices. `surface` is where it is asked for. */
export function useSpeakText(text: string, language: string, surface: string) {
  const [speaking, setSpeaking] = useState(false);
  // Set while something is spoken, null otherwise. As a ref it is up to date at once, even for a
  // second click before the next render.
  const stop = useRef<(() => void) | null>(null);
  useEffect(() => () => stop.current?.(), []);

  const toggle = (event: SyntheticEvent) => {
    event.stopPropagation();
    if (stop.current) {
      stop.current();
      return;
    }
    const end = () => {
      stop.current = null;
      setSpeaking(false);
    };
    const silence = speak(text, language, surface, end);
    // The state is cleared first, so the button doesn't wait for the voice to report its end.
    stop.current = () => {
      end();
      silence();
    };
    setSpeaking(true);
  };
  const isSupported = platform.speech !== undefined || "speechSynthesis" in globalThis;
  return { speaking, isSupported, toggle };
}

/** Speaks the text. Returns a function that ends it early. */
function speak(text: string, language: string, surface: string, onEnd: () => void): () => void {
  const lang = LOCALES[language] ?? language;
  const { speech } = platform;
  if (speech) {
    analytics.track(TtsPlay, { surface, lang, voice: "native" });
    clientLogger.info("[tts] speak", { lang, chars: text.length });
    const handleEnd = () => {
      clientLogger.info("[tts] end", { lang });
      onEnd();
    };
    speech.speak(text, lang, { rate: SPEECH_RATE, onEnd: handleEnd });
    return () => speech.stop();
  }
  const utterance = new SpeechSynthesisUtterance(text);
  // Matched by the language alone, so "de" accepts a "de-AT" voice as well. Without a match the
  // voice is null and the browser chooses by `lang`.
  const voice = speechSynthesis.getVoices().find((candidate) => candidate.lang.startsWith(language));
  Object.assign(utterance, { lang, rate: SPEECH_RATE, voice: voice ?? null, onend: onEnd });
  utterance.onerror = ({ error }) => {
    if (KNOWN_SPEECH_ERRORS.includes(error)) analytics.track(TtsFail, { surface, lang, reason: error });
    // An error must end the speech as well, or the button would go on showing it as running.
    onEnd();
  };
  analytics.track(TtsPlay, { surface, lang, voice: voice ? "found" : "missing" });
  speechSynthesis.speak(utterance);
  // This empties the browser's whole speech queue, not just this utterance.
  return () => speechSynthesis.cancel();
}
