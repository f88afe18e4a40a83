import { BrowserWindow } from "electron";

/** Brings the program's window forward; gives nothing when there is none. */
export function focusWindow(): BrowserWindow | undefined {
  const [window] = BrowserWindow.getAllWindows();
  if (window?.isMinimized()) window.restore();
  window?.focus();
  return window;
}
