import type { Platform } from "#core/registry/platform.ts";

export const desktopPlatform: Platform = {
  storage: {
    get: (key) => localStorage.getItem(key),
    set: (key, value) => localStorage.setItem(key, value),
    remove: (key) => localStorage.removeItem(key),
  },
  setTheme: (theme) => document.documentElement.setAttribute("data-theme", theme),
  navigate(path) {
    history.pushState({}, "", path);
    // The router looks at the address again when it hears this event.
    dispatchEvent(new PopStateEvent("popstate"));
  },
  origin: location.origin,
  installed: true,
};
