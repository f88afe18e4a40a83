import { contextBridge, ipcRenderer } from "electron";
import type { CorvaneBridge, Unsubscribe } from "./CorvaneBridge.ts";

/** One per document load: tells the main process which document a transaction belongs to. */
const LOAD_TOKEN = Date.now();

// Before the object exists, so that no request of this document can overtake the announcement.
ipcRenderer.send("sqlite:newLoad", LOAD_TOKEN);

const corvane: CorvaneBridge = {
  log: {
    write: (level, args) => {
      ipcRenderer.invoke("log:write", level, args).catch(() => {
        // Whoever logs can do nothing about a line that was lost.
      });
    },
  },
  sqlite: {
    exec: (sql) => ipcRenderer.invoke("sqlite:exec", sql),
    run: (sql, params) => ipcRenderer.invoke("sqlite:run", sql, params),
    select: (sql, params) => ipcRenderer.invoke("sqlite:select", sql, params),
    txBegin: () => ipcRenderer.invoke("sqlite:txBegin", LOAD_TOKEN),
    txCommit: (id) => ipcRenderer.invoke("sqlite:txCommit", id),
    txRollback: (id) => ipcRenderer.invoke("sqlite:txRollback", id),
    txExec: (id, sql) => ipcRenderer.invoke("sqlite:txExec", id, sql),
    txRun: (id, sql, params) => ipcRenderer.invoke("sqlite:txRun", id, sql, params),
    txSelect: (id, sql, params) => ipcRenderer.invoke("sqlite:txSelect", id, sql, params),
  },
  updater: {
    check: () => ipcRenderer.invoke("updater:check"),
    download: () => ipcRenderer.invoke("updater:download"),
    install: () => ipcRenderer.invoke("updater:install"),
    cancel: () => ipcRenderer.invoke("updater:cancel"),
    onProgress: (callback) => {
      subscribe("updater:progress", callback);
      return () => {
        ipcRenderer.removeAllListeners("updater:progress");
      };
    },
  },
  oauth: {
    start: (url) => ipcRenderer.invoke("oauth:start", url),
    open: (url) => ipcRenderer.invoke("oauth:open", url),
    pending: () => ipcRenderer.invoke("oauth:pending"),
    onReturn: (callback) => subscribe("oauth:return", callback),
  },
  localLlm: {
    discover: (userAddress) => ipcRenderer.invoke("localLlm:discover", userAddress),
    verify: (baseUrl, model, sourceLang, targetLang) =>
      ipcRenderer.invoke("localLlm:verify", baseUrl, model, sourceLang, targetLang),
    chat: (url, init, timeoutMs) => ipcRenderer.invoke("localLlm:chat", url, init, timeoutMs),
  },
  covers: {
    save: (bookId, bytes, ext) => ipcRenderer.invoke("covers:save", bookId, bytes, ext),
    delete: (bookId) => ipcRenderer.invoke("covers:delete", bookId),
  },
  tts: {
    listCatalog: () => ipcRenderer.invoke("tts:listCatalog"),
    installVoice: (voiceId) => ipcRenderer.invoke("tts:installVoice", voiceId),
    removeVoice: (voiceId) => ipcRenderer.invoke("tts:removeVoice", voiceId),
    previewVoice: (voiceId, text) => ipcRenderer.invoke("tts:previewVoice", voiceId, text),
    prebake: (bookId, voiceId, contentHash, sentences, bakedChapterIds) =>
      ipcRenderer.invoke("tts:prebake", bookId, voiceId, contentHash, sentences, bakedChapterIds),
    cancelPrebake: (bookId, voiceId, contentHash) =>
      ipcRenderer.invoke("tts:cancelPrebake", bookId, voiceId, contentHash),
    deleteAudiobook: (bookId, voiceId, contentHash) =>
      ipcRenderer.invoke("tts:deleteAudiobook", bookId, voiceId, contentHash),
    onInstallProgress: (callback) => subscribe("tts:installProgress", callback),
    onPrebakeProgress: (callback) => subscribe("tts:prebakeProgress", callback),
    onChapterReady: (callback) => subscribe("tts:chapterReady", callback),
  },
};

contextBridge.exposeInMainWorld("corvane", corvane);

function subscribe<Payload>(event: string, callback: (payload: Payload) => void): Unsubscribe {
  const listener = (_event: unknown, payload: Payload) => callback(payload);
  ipcRenderer.on(event, listener);
  return () => {
    ipcRenderer.removeListener(event, listener);
  };
}
