import { createRoot } from "react-dom/client";
import { RouterProvider } from "react-router/dom";
import { sessionProvider } from "#core/base/registry/sessionProvider.ts";
import { applyStoredTheme } from "#core/reader/preferences/themeSchedule.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { loadFonts } from "#design/foundations/loadFonts.ts";
import { keepPressesTogether } from "#design/interaction/keepPressesTogether.ts";
import "#design/styles/index.css";
import { localeReady } from "./boot.ts";

// The start-up above fills the core's registries: whatever may use them while it loads stands below.

import { injectAnalyticsScript } from "./adapters/desktopAnalyticsClient.ts";
import { installFetchLogging } from "./installFetchLogging.ts";
import { AudiobookAudioElement } from "./root/AudiobookAudioElement.tsx";
import { appRouter, loadScreenAhead } from "./router.tsx";

installFetchLogging();
applyStoredTheme();
keepPressesTogether();
injectAnalyticsScript();

const root = document.getElementById("root");
if (!root) throw new Error("desktop: #root element missing from index");
// With its code still on the way, a screen would be empty for 300 ms; see `lazyComponent`.
const screenReady = sessionProvider.authorization() ? loadScreenAhead(location.pathname) : undefined;
// Not awaited here: the screens import parts of this file's own bundle, which would wait for each other.
void Promise.all([localeReady, loadFonts(), screenReady]).then(() => {
  createRoot(root).render(
    <>
      <RouterProvider router={appRouter} />
      <AudiobookAudioElement />
    </>,
  );
});

/** The settings of the language models leave with each reader, and what runs on this computer is there for the next. */
useAuthStore.subscribe(({ user }, { user: before }) => {
  if (!user || user.id === before?.id) return;
  void import("#core/study/llm/local/syncLocalLlmConfig.ts").then(({ syncLocalLlmConfig }) => syncLocalLlmConfig());
});

// On its way while the texts and the fonts are read.
void useAuthStore.getState().fetchUser();
