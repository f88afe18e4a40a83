/** What `import … from "electron"` gives the main process when Electron itself isn't there. */
export { app } from "./app.ts";
export { BrowserWindow } from "./BrowserWindow.ts";
export { dialog } from "./dialog.ts";
export { shell } from "./externalPrograms.ts";
export { ipcMain } from "./ipcMain.ts";
export { protocol } from "./protocol.ts";
export { session } from "./session.ts";
