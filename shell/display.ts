import { existsSync } from "node:fs";
import { commandLine } from "./commandLine.ts";

export function isHeadless(): boolean {
  return commandLine.hasSwitch("headless") || !hasDisplay();
}

function hasDisplay(): boolean {
  if (process.platform !== "linux") return true;
  const { DISPLAY = "", WAYLAND_DISPLAY } = process.env;
  // The variable may name a display of this computer that has ended.
  const local = /^:(\d+)/.exec(DISPLAY)?.[1];
  return Boolean(WAYLAND_DISPLAY) || (local ? existsSync(`/tmp/.X11-unix/X${local}`) : DISPLAY !== "");
}
