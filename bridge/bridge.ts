/*
 * Builds the object `corvane` and exposes it to the page. Its operations are thin: those that want
 * an answer go through `request` to a channel named after group and verb, and those that listen go
 * through `subscribe`, which gives back the way to stop. Loading tells the main process of a new
 * document first and exposes the object last; leaving the page reports the end with the same
 * token.
 */
import { contextBridge, ipcRenderer } from "electron";
import type { CorvaneBridge, Unsubscribe } from "./CorvaneBridge.ts";
import type { EventChannel, EventPayload, RequestArgs, RequestChannel, RequestResult } from "./channels.ts";

/** The token of this document, by which the main process knows which document a transaction belongs to. */
const LOAD_TOKEN = Date.now();

// This is sent before the object exists, so that no request of this document can overtake it.
ipcRenderer.send("sqlite:newLoad", LOAD_TOKEN);
// `pagehide` also fires on a reload, where the window stays but the document and its token are
// replaced.
addEventListener("pagehide", () => ipcRenderer.send("sqlite:endLoad", LOAD_TOKEN));

const corvane: CorvaneBridge = {
  log: {
    // The braces keep the promise from the caller, so nobody can wait for a line. Without the
    // `catch`, a failed write would turn up as an unhandled rejection in the page.
    write: (level, args) => {
      request("log:write", level, args).catch(() => {
        // A line that was lost concerns nobody who logs.
      });
    },
  },
  sqlite: {
    exec: (sql) => request("sqlite:exec", sql),
    run: (sql, params) => request("sqlite:run", sql, params),
    select: (sql, params) => request("sqlite:select", sql, params),
    // The token is added here and not asked of the page. The later calls of a transaction carry
    // only the number that this one gives.
    txBegin: () => request("sqlite:txBegin", LOAD_TOKEN),
    txCommit: (id) => request("sqlite:txCommit", id),
    txRollback: (id) => request("sqlite:txRollback", id),
    txExec: (id, sql) => request("sqlite:txExec", id, sql),
    txRun: (id, sql, params) => request("sqlite:txRun", id, sql, params),
    txSelect: (id, sql, params) => request("sqlite:txSelect", id, sql, params),
  },
  updater: {
    check: () => request("updater:check"),
    download: () => request("updater:download"),
    install: () => request("updater:install"),
    cancel: () => request("updater:cancel"),
    onProgress: (callback) => subscribe("updater:progress", callback),
  },
  oauth: {
    start: (url) => request("oauth:start", url),
    open: (url) => request("oauth:open", url),
    pending: () => request("oauth:pending"),
    onReturn: (callback) => subscribe("oauth:return", callback),
  },
  localLlm: {
    discover: (userAddress) => request("localLlm:discover", userAddress),
    verify: (baseUrl, model, sourceLang, targetLang) =>
      request("localLlm:verify", baseUrl, model, sourceLang, targetLang),
    // A timeout that is left out still travels, as `undefined` in the last place.
    chat: (url, init, timeoutMs) => request("localLlm:chat", url, init, timeoutMs),
  },
  covers: {
    save: (bookId, bytes, ext) => request("covers:save", bookId, bytes, ext),
    delete: (bookId) => request("covers:delete", bookId),
  },
  tts: {
    listCatalog: () => request("tts:listCatalog"),
    installVoice: (voiceId) => request("tts:installVoice", voiceId),
    removeVoice: (voiceId) => request("tts:removeVoice", voiceId),
    previewVoice: (voiceId, text) => request("tts:previewVoice", voiceId, text),
    prebake: (bookId, voiceId, contentHash, sentences, bakedChapterIds) =>
      request("tts:prebake", bookId, voiceId, contentHash, sentences, bakedChapterIds),
    cancelPrebake: (bookId, voiceId, contentHash) => request("tts:cancelPrebake", bookId, voiceId, contentHash),
    deleteAudiobook: (bookId, voiceId, contentHash) => request("tts:deleteAudiobook", bookId, voiceId, contentHash),
    renameBook: (bookId, newId) => request("tts:renameBook", bookId, newId),
    removeLeftovers: (voiceIds, audiobooks) => request("tts:removeLeftovers", voiceIds, audiobooks),
    onInstallProgress: (callback) => subscribe("tts:installProgress", callback),
    onPrebakeProgress: (callback) => subscribe("tts:prebakeProgress", callback),
    onChapterReady: (callback) => subscribe("tts:chapterReady", callback),
  },
  downloads: {
    onDone: (callback) => subscribe("downloads:done", callback),
  },
};

// Under context isolation the page gets a copy whose functions are proxies, so changes that it
// makes to its copy don't reach the object here.
contextBridge.exposeInMainWorld("corvane", corvane);

/**
 * The channel's name fixes the types of arguments and result, so a mismatch is found by the type
 * checker; nothing is checked at run time. If the handler in the main process throws, the promise
 * rejects.
 */
function request<Channel extends RequestChannel>(
  channel: Channel,
  ...args: RequestArgs<Channel>
): Promise<RequestResult<Channel>> {
  return ipcRenderer.invoke(channel, ...args);
}

/**
 * Each call registers a listener of its own. A callback that is subscribed twice hears everything
 * twice, and each returned function ends just its own subscription.
 */
function subscribe<Event extends EventChannel>(
  event: Event,
  callback: (payload: EventPayload<Event>) => void,
): Unsubscribe {
  // Electron passes its event object first. It is dropped here, so the callback gets the payload
  // alone.
  const listener = (_event: unknown, payload: EventPayload<Event>) => callback(payload);
  ipcRenderer.on(event, listener);
  return () => {
    // Removal works by identity, so it needs the very function that was registered, not the
    // callback. A second call finds nothing and does nothing.
    ipcRenderer.removeListener(event, listener);
  };
}
