/*
 * Opens the page's web addresses in the system browser, adds a fresh state to those that begin a
 * sign-in, and hands over a link that found no window.
 */
import { shell } from "electron";
import { handleChannel } from "../ipc/handleChannel.ts";
import { takePending } from "./deliver.ts";
import { httpTarget } from "./httpTarget.ts";
import { issueState } from "./states.ts";

export function registerOAuthHandlers(): void {
  handleChannel("oauth:open", (_event, url) => shell.openExternal(httpTarget(url).href));
  handleChannel("oauth:start", (_event, url) => {
    const target = httpTarget(url);
    // Replaces a state that the address already has.
    target.searchParams.set("state", issueState());
    return shell.openExternal(target.href);
  });
  handleChannel("oauth:pending", () => takePending());
}
