import { IS_DEV_CHANNEL } from "../releaseChannel.ts";

/** The URL scheme that the browser hands back to this program after a sign-in. */
export const SCHEME = IS_DEV_CHANNEL ? "corvane-test" : "corvane";

export function isOAuthReturn(url: string): boolean {
  if (!URL.canParse(url)) return false;
  const { protocol, hostname } = new URL(url);
  return protocol === `${SCHEME}:` && hostname === "oauth";
}
