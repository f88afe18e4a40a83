import { installAnalyticsClient } from "#core/analytics/analyticsClient.ts";
import { trackAppOpen } from "#core/analytics/appEvents.ts";
import { watchReading } from "#core/analytics/readingMetrics.ts";
import { getSqliteDictCache } from "#core/dictionary/SqliteDictCache.ts";
import { hydrateLocale } from "#core/locale/useLocaleStore.ts";
import { setLogger } from "#core/logging/clientLogger.ts";
import { installOutboxTriggers } from "#core/outbox/installOutboxTriggers.ts";
import { registerOutboxHandlers } from "#core/outbox/registerOutboxHandlers.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { setApiOrigin } from "#core/registry/apiOrigin.ts";
import { setFontLookup } from "#core/registry/fontLookup.ts";
import { setPlatform } from "#core/registry/platform.ts";
import { setRepositories } from "#core/registry/repositories.ts";
import { setSessionProvider } from "#core/registry/sessionProvider.ts";
import { setSource } from "#core/registry/source.ts";
import { setStorageProviders } from "#core/registry/storageProviders.ts";
import { setUrlLocationHook } from "#core/registry/urlLocation.ts";
import { onOpeningFailed } from "#core/sqlite/SqliteHost.ts";
import { getSqliteSentenceStore } from "#core/text/SqliteSentenceStore.ts";
import { desktopAnalyticsClient } from "./adapters/desktopAnalyticsClient.ts";
import { desktopFontLookup } from "./adapters/desktopFontLookup.ts";
import { desktopLogger } from "./adapters/desktopLogger.ts";
import { desktopPlatform } from "./adapters/desktopPlatform.ts";
import { desktopSessionProvider } from "./adapters/desktopSessionProvider.ts";
import { useRouterUrlLocation } from "./adapters/useRouterUrlLocation.ts";
import { readBackendOrigin } from "./backendOrigin.ts";
import { reportBrokenDatabase } from "./reportBrokenDatabase.ts";
import { desktopRepositories } from "./repositories.ts";

setApiOrigin(readBackendOrigin());
setSource("desktop");
setRepositories(desktopRepositories);
setLogger(desktopLogger);
installAnalyticsClient(desktopAnalyticsClient());
setFontLookup(desktopFontLookup);
setUrlLocationHook(useRouterUrlLocation);
setStorageProviders({ sentenceStore: getSqliteSentenceStore(), dictCache: getSqliteDictCache() });
setPlatform(desktopPlatform);
setSessionProvider(desktopSessionProvider);
onOpeningFailed(reportBrokenDatabase);

/** The texts of the reader's language; nothing can be drawn without them. */
export const localeReady = hydrateLocale();

registerOutboxHandlers();
installOutboxTriggers();
watchReading(useReaderStore);
setTimeout(trackAppOpen, 0);
