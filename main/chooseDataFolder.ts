import { join, resolve } from "node:path";
import { app } from "electron";
import { IS_DEV_CHANNEL } from "./releaseChannel.ts";

/** Settles where the program's data lie. Comes first: the single-instance lock lies there too. */
export function chooseDataFolder(): void {
  const named = app.commandLine.getSwitchValue("user-data-dir");
  if (named) app.setPath("userData", resolve(named));
  else if (IS_DEV_CHANNEL) app.setPath("userData", join(app.getPath("appData"), "corvane-dev"));
}
