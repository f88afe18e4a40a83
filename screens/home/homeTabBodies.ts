import type { ComponentType } from "react";
import type { HomeTab } from "#core/home/useHomeTabStore.ts";
import { lazyComponent } from "#screens/lazyComponent.ts";

/**
 * The bodies of all tabs but the shelf, which the home screen draws itself. A tab without a body does not exist yet.
 * Every top bar reads this table: name bodies by `lazyComponent`, so that only the home screen loads them.
 */
export const HOME_TAB_BODIES: Partial<Record<HomeTab, ComponentType>> = {
  vocab: lazyComponent("VocabTab", () => import("./vocab/VocabTab.tsx")),
  notes: lazyComponent("NotesTab", () => import("./notes/NotesTab.tsx")),
  library: lazyComponent("LibraryTab", () => import("./library/LibraryTab.tsx")),
};
