import { createContext, useContext } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { closePanel } from "../panels/besidePage.ts";

type HeaderMenu = "display" | "reader" | "user";

export interface HeaderMenuState {
  active: HeaderMenu | null;
  setActive: (menu: HeaderMenu | null) => void;
}

export const HeaderMenuContext = createContext<HeaderMenuState>({ active: null, setActive: () => {} });

/** One of the header's menus. Opening it closes the others, and the panel beside the page. */
export function useHeaderMenu(menu: HeaderMenu) {
  const { active, setActive } = useContext(HeaderMenuContext);
  return {
    isOpen: active === menu,
    setOpen(open: boolean) {
      clientLogger.info("[reader-menu] setActive", { which: menu, open, from: active, to: open ? menu : null });
      setActive(open ? menu : null);
      if (open) closePanel();
    },
  };
}
