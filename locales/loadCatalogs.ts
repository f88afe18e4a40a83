import type { DesktopCatalog, MainCatalog } from "./catalogs.ts";

/** Each language is a chunk of its own: the program carries all twelve, and a start reads one. */
export async function loadCatalogs(locale: string): Promise<{ main: MainCatalog; desktop: DesktopCatalog }> {
  const [main, desktop] = await Promise.all([import(`./main/${locale}.ts`), import(`./desktop/${locale}.ts`)]);
  return { main: main.default, desktop: desktop.default };
}
