import type { DesktopCatalog, MainCatalog } from "./catalogs.ts";

/** Loads the texts of one language. Each language is a chunk of its own, so a start reads only one of the twelve. */
export async function loadCatalogs(locale: string): Promise<{ main: MainCatalog; desktop: DesktopCatalog }> {
  const [main, desktop] = await Promise.all([import(`./main/${locale}.ts`), import(`./desktop/${locale}.ts`)]);
  return { main: main.default, desktop: desktop.default };
}
