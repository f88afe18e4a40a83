/*
 * Starts a target and a proxy on this computer and records what the proxy is asked for, which
 * shows the way each request took. The proxy settings hold for the whole process, so they are made
 * before the first fetch.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, test, vi } from "vitest";
import { followProxy } from "./followProxy.ts";

vi.mock("./log/mainLogger.ts", () => ({ mainLogger: { warn: vi.fn() } }));

test("the internet is reached through the proxy, this computer without it, and a proxy with a slip stops nobody", async () => {
  const target = createServer((_request, response) => response.end("here"));
  await once(target.listen(0, "127.0.0.1"), "listening");
  const asked: unknown[] = [];
  const proxy = createServer((request, response) => {
    asked.push(request.url);
    response.end("there");
  });
  // A request over HTTPS first asks the proxy for a tunnel to host and port. Refusing it is
  // enough, as the asking is already recorded.
  proxy.on("connect", (request, socket) => {
    asked.push(request.url);
    socket.end("HTTP/1.1 502 Bad Gateway\r\n\r\n");
  });
  await once(proxy.listen(0, "127.0.0.1"), "listening");
  const address = (server: typeof proxy) => `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  followProxy({ HTTPS_PROXY: address(proxy), HTTP_PROXY: address(proxy), NO_PROXY: "intranet.test" });
  expect(await (await fetch(address(target))).text()).toBe("here");
  await fetch("https://voices.test/list").catch(() => {});
  // The target's address is missing here although NO_PROXY didn't name it: followProxy adds this
  // computer itself.
  expect(asked).toEqual(["voices.test:443"]);
  // An error that escaped from here would fail the test.
  followProxy({ HTTPS_PROXY: "no address" });
  followProxy({});
  for (const server of [target, proxy]) server.close();
});
