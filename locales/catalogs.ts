import type desktopEnglish from "./desktop/en.ts";
import type mainEnglish from "./main/en.ts";

/** The texts of every screen, as a tree of sections. English gives the shape, so a missing or misspelt key anywhere fails to compile. */
export type MainCatalog = typeof mainEnglish;

/** The texts that only the desktop program shows, under flat keys. */
export type DesktopCatalog = Record<keyof typeof desktopEnglish, string>;

type PathsOf<Section> = {
  [Name in keyof Section & string]: Section[Name] extends string ? Name : `${Name}.${PathsOf<Section[Name]>}`;
}[keyof Section & string];

/** The dotted path of a text in the main catalog: "home.tabs.shelf". */
export type MainKey = PathsOf<MainCatalog>;
export type DesktopKey = keyof DesktopCatalog;
