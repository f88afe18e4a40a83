/*
 * Finds the manifest for this system and channel and reduces it to four checked fields. A missing
 * host, an unknown system, a bad status or a malformed manifest throws, so a caller can't take it
 * for "nothing new". Redirects are followed by hand, for the manifest as for the program's
 * download, so that the protocol of each hop can be compared with the last.
 */
import type { UpdateManifest } from "#bridge/CorvaneBridge.ts";
import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import { IS_DEV_CHANNEL } from "../releaseChannel.ts";

const MAX_REDIRECTS = 10;
const PLATFORMS = ["darwin-arm64", "darwin-x64", "win32-x64", "linux-x64"];

/**
 * The folder of this channel's manifests. An empty setting is used as it is: the check then fails, and doesn't say that
 * the program is up to date.
 */
function updateBase(): string {
  const configured = process.env.CORVANE_UPDATE_BASE;
  if (configured !== undefined) return configured;
  const host: string | undefined = import.meta.env.VITE_UPDATE_HOST;
  if (!host) throw new Error("updater: this build has no update host");
  return `https://${host}/desktop/${IS_DEV_CHANNEL ? "latest-dev" : "latest"}`;
}

export async function fetchManifest(): Promise<UpdateManifest> {
  const platform = `${process.platform}-${process.arch}`;
  if (!PLATFORMS.includes(platform)) throw new Error(`updater: unsupported platform ${platform}`);
  // One limit of 30 seconds covers all redirects and the reading of the body together.
  const response = await fetchFollowing(`${updateBase()}/${platform}.json`, AbortSignal.timeout(30_000));
  if (!response.ok) throw new Error(`updater: manifest fetch failed (${response.status}) for ${response.url}`);
  return checkManifest(await response.json());
}

function checkManifest(given: unknown): UpdateManifest {
  const { version, notes, url, sha512 } = fieldsOf(given);
  // An address that can't be parsed yields an empty protocol and fails. A SHA-512 digest has 512
  // bits, so 128 hex digits.
  const isSound =
    typeof version === "string" &&
    typeof url === "string" &&
    /^https?:$/.test(URL.parse(url)?.protocol ?? "") &&
    typeof sha512 === "string" &&
    /^[\da-f]{128}$/i.test(sha512);
  if (!isSound) throw new Error("updater: the manifest is not one");
  // Digests are later compared as plain text with lower-case ones, so upper case would never
  // match.
  return { version, notes: typeof notes === "string" ? notes : "", url, sha512: sha512.toLowerCase() };
}

/** Fetches an address and follows redirects, but never from HTTPS to HTTP. */
export async function fetchFollowing(address: string, signal: AbortSignal): Promise<Response> {
  let url = new URL(address);
  // Runs from 0 to 10: the first request and up to ten redirects.
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects += 1) {
    const response = await fetch(url, { redirect: "manual", signal });
    const location = response.headers.get("Location");
    // A 3xx without a Location goes back to the caller, whose check of `ok` turns it down.
    if (response.status < 300 || response.status > 399 || !location) return response;
    // The body of a redirect isn't read, so it is cancelled to let go of its connection.
    await response.body?.cancel();
    // A relative Location such as "/real.json" is resolved against the address that sent it, not
    // the first one.
    const next = new URL(location, url);
    if (url.protocol === "https:" && next.protocol !== "https:") {
      throw new Error(`updater: refusing a redirect from https to ${next.href}`);
    }
    url = next;
  }
  throw new Error(`updater: too many redirects from ${address}`);
}
