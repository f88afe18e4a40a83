/*
 * Serves one window its page and two large files through schemes of its own, and answers a few IPC
 * channels, so that pages, links and downloads can be tried out in a real program. The schemes are
 * declared while the module loads; their handlers and the window come in start, once the app is
 * ready. What arrives on the note channel gathers in one array, which the page can ask for and
 * which is written to the user data folder on quitting.
 */
import { writeFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { extname, join } from "node:path";
import { app, BrowserWindow, ipcMain, protocol, session, shell } from "electron";

/** A small program on Electron's API, which the shell's tests drive. */
const PAGE = join(import.meta.dirname, "page");
const TYPES: Record<string, string> = { ".js": "text/javascript", ".wasm": "application/wasm" };
const BIG = Buffer.alloc(30_000_000, "x");
const SOUND = silence(1000);

// Electron takes this only before the app is ready, and only once, so both schemes are declared in
// one call here.
protocol.registerSchemesAsPrivileged([
  {
    scheme: "files",
    privileges: { standard: true, secure: true, supportFetchAPI: true, corsEnabled: true, stream: true },
  },
  { scheme: "ui", privileges: { standard: true, secure: true, supportFetchAPI: true } },
]);

const received: unknown[] = [];
ipcMain.on("note", (event, ...args) => received.push([event.senderFrame?.url, ...args]));
ipcMain.handle("received", () => received);
ipcMain.handle("echo", (_event, value) => value);
ipcMain.handle("fail", () => {
  throw new Error("no such thing");
});

// Without the lock another instance is running already: this one quits, and that one gets its
// command line as second-instance and passes the last argument to the page.
if (app.requestSingleInstanceLock()) {
  app.on("will-quit", () => writeFileSync(join(app.getPath("userData"), "received.json"), JSON.stringify(received)));
  app.on("second-instance", (_event, argv) =>
    BrowserWindow.getAllWindows()[0]?.webContents.send("launched", argv.at(-1)),
  );
  void app.whenReady().then(start);
} else {
  app.quit();
}

function start(): void {
  protocol.handle("files", (request) => {
    const headers = { "Access-Control-Allow-Origin": "*", "Content-Type": "application/octet-stream" };
    const file = request.url.endsWith("/sound") ? SOUND : BIG;
    // "bytes=100-" runs to the last byte. A range without a start, such as "bytes=-500", doesn't
    // match and gets the whole file.
    const range = /^bytes=(\d+)-(\d*)$/.exec(request.headers.get("range") ?? "");
    if (!range) return new Response(file, { headers });
    const [start, end] = [Number(range[1]), Number(range[2] || file.length - 1)];
    // The header's end is inclusive and that of subarray is not: "bytes=0-99" gives 100 bytes.
    return new Response(file.subarray(start, end + 1), {
      status: 206,
      headers: { ...headers, "Content-Range": `bytes ${start}-${end}/${file.length}` },
    });
  });
  protocol.handle("ui", async (request) => {
    const { pathname } = new URL(request.url);
    if (pathname === "/address") return new Response(request.url);
    // Paths with other endings get index.html, so that a route such as /read/b7 opens the page.
    const type = TYPES[extname(pathname)];
    const file = await readFile(join(PAGE, type ? pathname : "index.html"));
    return new Response(file, { headers: { "Content-Type": type ?? "text/html" } });
  });
  session.defaultSession.on("will-download", (_event, item) => {
    item.setSavePath(join(app.getPath("downloads"), `saved ${item.getFilename()}`));
  });
  const server = process.env.TEST_SERVER;
  session.defaultSession.webRequest.onHeadersReceived({ urls: [`${server}/*`] }, (details, callback) => {
    callback({
      statusLine: details.method === "OPTIONS" ? "HTTP/1.1 204 No Content" : details.statusLine,
      responseHeaders: {
        "Access-Control-Allow-Origin": "ui://test",
        "Access-Control-Allow-Headers": "X-Test",
        "Access-Control-Allow-Methods": "PUT",
      },
    });
  });
  const window = new BrowserWindow({
    width: 1000,
    height: 700,
    webPreferences: { preload: join(import.meta.dirname, "preload.cjs") },
  });
  window.webContents.setWindowOpenHandler(({ url }) => {
    void shell.openExternal(url);
    return { action: "deny" };
  });
  window.webContents.on("will-navigate", (event) => {
    if (!event.url.startsWith("ui://test/")) event.preventDefault();
  });
  void window.loadURL("ui://test/");
}

/** A WAV file that is too long for a browser to fetch it whole. */
function silence(seconds: number): Buffer<ArrayBuffer> {
  const rate = 22050;
  // 44 bytes of header, then two bytes for each sample: 1000 seconds make 44,100,044 bytes. The
  // samples stay zero, which is silence.
  const file = Buffer.alloc(44 + seconds * rate * 2);
  file.write("RIFF____WAVEfmt ");
  file.write("data", 36);
  file.writeUInt32LE(file.length - 8, 4);
  for (const [offset, value] of [
    [16, 16],
    [24, rate],
    [28, rate * 2],
    [40, file.length - 44],
  ] as const) {
    file.writeUInt32LE(value, offset);
  }
  for (const [offset, value] of [
    [20, 1],
    [22, 1],
    [32, 2],
    [34, 16],
  ] as const)
    file.writeUInt16LE(value, offset);
  return file;
}
