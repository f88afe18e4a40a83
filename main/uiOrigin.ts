import { app } from "electron";

export const APP_SCHEME = "app";
/** The origin of the built UI. */
export const APP_ORIGIN = "app://corvane";

/** The development server that the UI is loaded from, if any. An installed program never follows one. */
export function devServer(): string | undefined {
  return app.isPackaged ? undefined : process.env.CORVANE_DEV_SERVER || undefined;
}

/** The one origin whose pages may use the bridge and reach the backend. */
export function uiOrigin(): string {
  const server = devServer();
  return server ? (originOf(server) ?? APP_ORIGIN) : APP_ORIGIN;
}

/** The origin of an address, also for schemes of our own, for which `URL.origin` gives "null". */
function originOf(address: string): string | undefined {
  if (!URL.canParse(address)) return undefined;
  const { protocol, host } = new URL(address);
  return `${protocol}//${host}`;
}

export function isUiAddress(address: string): boolean {
  return originOf(address) === uiOrigin();
}
