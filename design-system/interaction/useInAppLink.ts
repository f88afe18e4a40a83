/*
 * Turns a plain click on a link into a call of the context's navigate function, and keeps `href`
 * for the browser.
 */
import { createContext, type MouseEvent, useContext } from "react";

/** The router's navigate function. Without one, links are left to the browser. */
export const LinkNavigatorContext = createContext<((address: string) => void) | undefined>(undefined);

export interface InAppLink {
  href: string;
  onClick: (event: MouseEvent) => void;
}

export function useInAppLink(href: string, beforeNavigation?: () => void): InAppLink {
  const navigate = useContext(LinkNavigatorContext);
  return {
    href,
    onClick: (event) => {
      // Runs for clicks left to the browser too, such as those with Ctrl.
      beforeNavigation?.();
      if (navigate === undefined || event.defaultPrevented || event.metaKey || event.ctrlKey) return;
      event.preventDefault();
      navigate(href);
    },
  };
}
