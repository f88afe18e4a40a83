import type { StateStorage } from "zustand/middleware";

export interface PlatformStorage {
  get(key: string): string | null;
  set(key: string, value: string): void;
  remove(key: string): void;
}

/** How far the recognition of a scanned document has come. */
export interface OcrProgress {
  stage: "loading" | "language" | "pages";
  /** Pages done so far. */
  page: number;
  pages: number;
  /** In bytes, while the recognizer's files are fetched. */
  download?: { received: number; total: number };
}

export interface Platform {
  storage: PlatformStorage;
  secureStorage?: {
    get(key: string): Promise<string | null>;
    set(key: string, value: string): Promise<void>;
  };
  setTheme(theme: "light" | "dark"): void;
  /** Navigation from code outside the router. */
  navigate(path: string): void;
  /** The UI's own origin. */
  origin: string;
  installed: boolean;
  readerOnly?: boolean;
  ocrAssetBase?: string;
  /** The text of a scanned document, from a host that recognises it by itself. */
  ocrPdf?(bytes: Uint8Array, onProgress?: (progress: OcrProgress) => void): Promise<string>;
  shareImage?(base64: string, fileName: string): Promise<void>;
  speech?: {
    speak(text: string, language: string, options: { rate?: number; onEnd?: () => void }): void;
    stop(): void;
  };
}

/**
 * The page's own storage. Stores that persist themselves read it while modules load, before the host has installed its
 * platform.
 */
const pageStorage: PlatformStorage = {
  get: (key) => globalThis.localStorage?.getItem(key) ?? null,
  set: (key, value) => globalThis.localStorage?.setItem(key, value),
  remove: (key) => globalThis.localStorage?.removeItem(key),
};

/** The platform until a host installs its own: what any page can do by itself. */
export const pagePlatform: Platform = {
  storage: pageStorage,
  setTheme: (theme) => globalThis.document?.documentElement.setAttribute("data-theme", theme),
  navigate(path) {
    history.pushState({}, "", path);
    // The router looks at the address again when it hears this event.
    dispatchEvent(new PopStateEvent("popstate"));
  },
  get origin() {
    return globalThis.location?.origin ?? "";
  },
  installed: false,
};

let installed: Platform = pagePlatform;

export function setPlatform(next: Platform): void {
  installed = next;
}

/** Reads the installed record at each use. */
export const platform: Readonly<Platform> = new Proxy(pagePlatform, {
  get: (_initial, member) => Reflect.get(installed, member, installed),
  has: (_initial, member) => Reflect.has(installed, member),
});

/** The platform's storage in the form that persisted stores ask for. */
export const platformStateStorage: StateStorage<void> = {
  getItem: (key) => platform.storage.get(key),
  setItem: (key, value) => platform.storage.set(key, value),
  removeItem: (key) => platform.storage.remove(key),
};
