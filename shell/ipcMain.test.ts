/*
 * Drives the channels over real loopback sockets, with the `ws` client in the part of the page.
 * Each test opens its own channel, but the server behind them and `ipcMain` are shared by the
 * whole module. What a test leaves open or registered is therefore still there for the next one.
 */
import { once } from "node:events";
import { expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { allMessagesTaken, ipcMain, openChannel } from "./ipcMain.ts";
import { createCodec } from "./page/createCodec.ts";

test("a window's channel is for its own page: neither for another that has the address, nor for one that guesses it", async () => {
  const webOrigin = "https://corvane.internal";
  const { socketUrl } = await openChannel({ webOrigin, connected() {}, eventDetails: () => ({}), report() {} });
  const connect = async (url: string, origin: string) => {
    const socket = new WebSocket(url, { origin });
    // `once` rejects when the socket emits `error` first, so a refused handshake gives its
    // message, which contains the status 401.
    const outcome = await once(socket, "open").then(
      () => "open",
      ({ message }) => message,
    );
    // `once` has taken its own error listener away, and a later error without one would be thrown.
    // A socket left open would also count among those that `allMessagesTaken` waits for.
    socket.on("error", () => {}).terminate();
    return outcome;
  };
  expect(await connect(socketUrl, webOrigin)).toBe("open");
  expect(await connect(socketUrl, "https://elsewhere.test")).toContain("401");
  // This replaces what follows the last slash, the secret, and keeps the right origin. The line
  // before does the reverse, so each check is shown to refuse alone.
  expect(await connect(socketUrl.replace(/[^/]+$/, "guess"), webOrigin)).toContain("401");
  // The socket can't be reached from the network either.
  expect(await connect(socketUrl.replace("127.0.0.1", "127.0.0.2"), webOrigin)).not.toBe("open");
});

test("after a reload the new document hears what the program tells, and the last words of both are taken up", async () => {
  const webOrigin = "https://corvane.internal";
  const eventDetails = () => ({ from: "the page" });
  const connected = vi.fn();
  const channel = await openChannel({ webOrigin, connected, eventDetails, report() {} });
  const said: unknown[] = [];
  ipcMain.on("note", (event, word) => said.push([event.from, word]));
  const heard: string[] = [];
  const openDocument = async (name: string) => {
    const socket = new WebSocket(channel.socketUrl, { origin: webOrigin });
    socket.on("message", (data) => heard.push(`${name} hears ${data}`));
    await once(socket, "open");
    return socket;
  };
  const documents = [await openDocument("first"), await openDocument("second")];
  expect(connected.mock.calls).toEqual([[webOrigin], [webOrigin]]);
  channel.send("news", 7);
  // The second connection has replaced the first as the window's receiver, so the first document
  // hears nothing. The outer list is the frame, which can hold several messages.
  await expect.poll(() => heard).toEqual(['second hears [["event","news",7]]']);

  let isTaken = false;
  const taken = allMessagesTaken().then(() => {
    isTaken = true;
  });
  // Before the first pass both sockets are open, before the second only one is, and neither may
  // settle the promise. Each document sends right before it closes, so its message must be taken
  // up ahead of the close.
  for (const [at, document] of documents.entries()) {
    expect(isTaken).toBe(false);
    document.send(JSON.stringify([["send", "note", at]]));
    document.close();
    await once(document, "close");
  }
  await taken;
  expect(said).toEqual([
    ["the page", 0],
    ["the page", 1],
  ]);
});

test("a call that nobody can answer is told so", async () => {
  const webOrigin = "https://corvane.internal";
  const { socketUrl } = await openChannel({ webOrigin, connected() {}, eventDetails: () => ({}), report() {} });
  const socket = new WebSocket(socketUrl, { origin: webOrigin });
  await once(socket, "open");
  socket.send(JSON.stringify([["invoke", "nobody", 7]]));
  const [answer] = await once(socket, "message");
  // The first `Error` belongs to the channel's own wording, the second comes from turning the
  // thrown error into text. The 7 in the answer is the number that the call was sent with.
  const reason = "Error invoking remote method 'nobody': Error: No handler registered for 'nobody'";
  expect(JSON.parse(`${answer}`)).toEqual([["error", 7, reason]]);
  socket.terminate();
});

test("a picture that the page sends arrives as it was", async () => {
  const webOrigin = "https://corvane.internal";
  const { socketUrl } = await openChannel({ webOrigin, connected() {}, eventDetails: () => ({}), report() {} });
  const arrived = new Promise((resolve) => ipcMain.once("picture", (_event, bytes) => resolve(bytes)));
  const socket = new WebSocket(socketUrl, { origin: webOrigin });
  await once(socket, "open");
  // The three bytes repeat a million times. Neither 0x89 nor 255 is valid UTF-8 here, so a detour
  // through text would change them.
  const bytes = Buffer.alloc(3_000_000, Uint8Array.of(0x89, 0, 255));
  const send = createCodec().sender((frame) => socket.send(frame), queueMicrotask);
  send(["send", "picture", bytes]);
  expect(bytes.equals((await arrived) as Uint8Array)).toBe(true);
  socket.terminate();
});
