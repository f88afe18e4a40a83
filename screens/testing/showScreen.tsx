import { type ReactNode, useEffect } from "react";
import { MemoryRouter, useLocation, useNavigate } from "react-router";
import { loadMessages } from "#core/base/locale/messages.ts";
import { setFontLookup } from "#core/base/registry/fontLookup.ts";
import { setUrlLocationHook } from "#core/base/registry/urlLocation.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { LinkNavigatorContext } from "#design/interaction/useInAppLink.ts";
import { watchStore } from "#design/testing/leftovers.ts";
import { render, searches, settle } from "#design/testing/render.ts";
// biome-ignore lint/style/noRestrictedImports: screens are tested with the fonts and addresses that they have in the program.
import { desktopFontLookup } from "#src/adapters/desktopFontLookup.ts";
// biome-ignore lint/style/noRestrictedImports: as above
import { useRouterUrlLocation } from "#src/adapters/useRouterUrlLocation.ts";

export interface ShownScreen {
  /** The path and query that the screen is at now. */
  address: string;
  /** The place on the screen that the address names. */
  hash: string;
  /** Goes to an address, or by steps through the history: -1 is the Back key. */
  navigate: (to: string | number) => void;
}

watchStore(useReaderStore);

/** The controls that could be used, and had no name for those who can't see them. */
const nameless = new Set<string>();

function noteNameless(): void {
  const names = ["aria-label", "aria-labelledby", "title", "placeholder"].map((name) => `[${name}]`).join();
  const controls = document.querySelectorAll<HTMLInputElement>(
    `:is(a, button, input, select, textarea, [role=button], [role=dialog]):not(${names}, [hidden], [aria-hidden=true])`,
  );
  for (const control of controls) {
    const hasText = control.matches("a, button, [role=button]") && control.textContent !== "";
    if (!hasText && !control.labels?.length) nameless.add(control.outerHTML);
  }
}

// What a test opens may be gone at its end.
for (const kind of ["click", "keydown"]) globalThis.document?.addEventListener(kind, noteNameless, true);

searches.push(() => {
  noteNameless();
  const found = [...nameless];
  nameless.clear();
  return found;
});

/** Shows a screen in English at an address, and lets it load. */
export async function showScreen(screen: ReactNode, address = "/"): Promise<ShownScreen> {
  setFontLookup(desktopFontLookup);
  setUrlLocationHook(useRouterUrlLocation);
  await loadMessages("en");
  const shown: ShownScreen = { address, hash: "", navigate: () => {} };
  render(
    <MemoryRouter initialEntries={[address]}>
      <Addressed shown={shown}>{screen}</Addressed>
    </MemoryRouter>,
  );
  await settle();
  return shown;
}

function Addressed({ shown, children }: { shown: ShownScreen; children: ReactNode }) {
  const { pathname, search, hash } = useLocation();
  const navigate = useNavigate();
  useEffect(() => {
    Object.assign(shown, { address: pathname + search, hash, navigate });
  });
  return <LinkNavigatorContext value={navigate}>{children}</LinkNavigatorContext>;
}
