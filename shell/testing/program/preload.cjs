/**
 * Notes that it has run, then gives the page a bridge to the main process's channels over IPC.
 */
const { contextBridge, ipcRenderer } = require("electron");

ipcRenderer.send("note", "preload");
contextBridge.exposeInMainWorld("bridge", {
  invoke: (channel, ...args) => ipcRenderer.invoke(channel, ...args),
  note: (...args) => ipcRenderer.send("note", ...args),
  launched: () => new Promise((resolve) => ipcRenderer.on("launched", (_event, argument) => resolve(argument))),
});
