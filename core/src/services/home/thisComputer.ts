import type { DesktopKey } from "#locales/catalogs.ts";

/** What this computer is called where it stands beside the cloud. */
export function thisComputerLabelKey(userAgent: string = navigator.userAgent): DesktopKey {
  if (userAgent.includes("Mac")) return "upload.dest.thisMac";
  return userAgent.includes("Windows") ? "upload.dest.thisPc" : "upload.dest.thisComputer";
}
