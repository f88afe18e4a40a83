import { createRoot } from "react-dom/client";
import { RouterProvider } from "react-router/dom";
import { applyStoredTheme } from "#core/locale/applyStoredTheme.ts";
import "#design/styles/index.css";
// Fills the core's registries. It stands before everything that may use them while it loads.
import { localeReady } from "./boot.ts";
import { injectAnalyticsScript } from "./adapters/desktopAnalyticsClient.ts";
import { installFetchLogging } from "./installFetchLogging.ts";
import { appRouter } from "./router.tsx";

installFetchLogging();
applyStoredTheme();
injectAnalyticsScript();

const root = document.getElementById("root");
if (!root) throw new Error("desktop: #root element missing from index");
await localeReady;
createRoot(root).render(<RouterProvider router={appRouter} />);
