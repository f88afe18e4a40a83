import { once } from "node:events";
import { expect, test } from "vitest";
import { WebSocket } from "ws";
import { openChannel } from "./ipcMain.ts";

test("a window's channel is for its own page: neither for another that has the address, nor for one that guesses it", async () => {
  const webOrigin = "https://corvane.internal";
  const { socketUrl } = await openChannel({ webOrigin, connected() {}, eventDetails: () => ({}), report() {} });
  const connect = async (url: string, origin: string) => {
    const socket = new WebSocket(url, { origin });
    const outcome = await once(socket, "open").then(
      () => "open",
      ({ message }) => message,
    );
    socket.on("error", () => {}).terminate();
    return outcome;
  };
  expect(await connect(socketUrl, webOrigin)).toBe("open");
  expect(await connect(socketUrl, "https://elsewhere.test")).toContain("401");
  expect(await connect(socketUrl.replace(/[^/]+$/, "guess"), webOrigin)).toContain("401");
});
