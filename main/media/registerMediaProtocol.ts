/*
 * Holds the privileges that main.ts registers before Electron is ready, and answers the scheme's
 * requests with mediaResponse afterwards.
 */
import { protocol } from "electron";
import { mediaResponse } from "./mediaResponse.ts";

export const MEDIA_SCHEME = "media";

export const MEDIA_SCHEME_PRIVILEGES = {
  standard: true,
  secure: true,
  supportFetchAPI: true,
  stream: true,
  bypassCSP: true,
  corsEnabled: true,
};

export function registerMediaProtocol(): void {
  protocol.handle(MEDIA_SCHEME, mediaResponse);
}
