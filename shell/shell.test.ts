/*
 * Starts the test program once and drives its page: functions given to `evaluate` run in the page,
 * the rest runs in Node. A small local server notes what reaches it, to show which requests the
 * browser really sends. The tests share the program and its page and build on their order, as the
 * last ones end it and start it again.
 */
import { once } from "node:events";
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { WebSocket } from "ws";
import { type Program, startProgram } from "../e2e/driver.ts";

/** What the test program's preload script installs. */
declare const bridge: {
  /**
   * These are declared for the type checker only; the functions that use them find `bridge` as a
   * global of the page.
   */
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  note(...args: unknown[]): void;
  launched(): Promise<string>;
};

/**
 * The test of the pre-flight compares the whole list, so no test before it may send anything to
 * this server.
 */
const requests: string[] = [];
const server = createServer((request, response) => {
  requests.push(`${request.method} ${request.url}`);
  response.end("from the server");
});
let program: Program;

beforeAll(async () => {
  // The system picks the port, so the address is known only when the server listens, and the
  // program needs it at its start.
  await once(server.listen(0, "127.0.0.1"), "listening");
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const folder = join(import.meta.dirname, "testing", "program");
  program = await startProgram({ folder, env: { TEST_SERVER: address } });
});

afterAll(() => server.close());

test("the page gets what the preload script exposes, before its own scripts, and nothing else", async () => {
  // The function is sent to the page as text and can't use variables of this file. Its result must
  // be plain data.
  const seen = await program.page.evaluate(() => ({
    atStart: (globalThis as { bridgeAtStart?: string }).bridgeAtStart,
    keys: Object.keys(bridge),
    others: ["require", "module", "ipcRenderer", "electron", "process"].filter((name) => name in globalThis),
    secure: isSecureContext,
    size: [innerWidth, innerHeight],
  }));
  expect(seen).toEqual({
    atStart: "object",
    keys: ["invoke", "note", "launched"],
    others: [],
    secure: true,
    size: [1000, 700],
  });
});

test("calls carry bytes, and failures with the handler's message", async () => {
  const answers = await program.page.evaluate(async () => {
    // Two million bytes make a large message; the length and the last byte show that it came back
    // whole.
    const bytes = new Uint8Array(2_000_000).fill(7);
    const echoed = (await bridge.invoke("echo", { bytes })) as { bytes: Uint8Array };
    // Turns success and failure alike into text, so a call that succeeds unexpectedly shows up in
    // the comparison.
    const message = (call: Promise<unknown>) => call.then(String, (error: Error) => error.message);
    return [
      echoed.bytes.length,
      echoed.bytes.at(-1),
      await message(bridge.invoke("fail")),
      await message(bridge.invoke("x")),
    ];
  });
  expect(answers).toEqual([
    2_000_000,
    7,
    expect.stringContaining("no such thing"),
    expect.stringContaining("No handler registered for 'x'"),
  ]);
});

test("a document's messages arrive in order, its last ones too; the next document starts anew", async () => {
  await program.page.evaluate(() => {
    // Changes the address without loading a document, so the reload then opens `/second` as a new
    // one.
    history.pushState(null, "", "/second");
    for (let count = 0; count < 100; count++) bridge.note(count);
    addEventListener("pagehide", () => bridge.note("leaving"));
  });
  // The wait for the socket starts together with the reload; begun afterwards, it could miss the
  // new document's connection.
  const [socket] = await Promise.all([program.page.waitForEvent("websocket"), program.page.reload()]);
  const received = (await program.page.evaluate(() => bridge.invoke("received"))) as unknown[][];
  expect(received[0]).toEqual(["ui://test/", "preload"]);
  // With the first entry checked above, the list has 103: a "preload", the notes 0 to 99,
  // "leaving" from the old document, and the "preload" of the new one.
  expect(received.slice(1).map(([, note]) => note)).toEqual([...Array(100).keys(), "leaving", "preload"]);

  // Another page gets no channel, even if it learns the address.
  const foreign = new WebSocket(socket.url(), { origin: "https://elsewhere.example" });
  // `ws` reports a refused handshake as an error whose message holds the status.
  const [refusal] = await once(foreign, "error");
  expect(refusal.message).toContain("401");
});

test("workers load modules, WebAssembly and data from the program's scheme", async () => {
  const answer = await program.page.evaluate(
    () =>
      new Promise((resolve, reject) => {
        const worker = new Worker("/worker.js", { type: "module" });
        worker.onmessage = ({ data }) => resolve(data);
        worker.onerror = ({ message }) => reject(new Error(message));
      }),
  );
  // The address shows that a request from the worker, too, reaches the program under its own
  // scheme.
  expect(answer).toEqual({ answer: 42, address: "ui://test/address", wasm: true });
});

test("another scheme streams whole files and parts to the page", async () => {
  const answers = await program.page.evaluate(async () => {
    const whole = await (await fetch("files://any/big")).arrayBuffer();
    // A range includes both its ends, so 5-9 means five bytes, as in the expected "xxxxx".
    const part = await fetch(new Request("files://any/big", { headers: { Range: "bytes=5-9" } }));
    return { length: whole.byteLength, status: part.status, part: await part.text() };
  });
  expect(answers).toEqual({ length: 30_000_000, status: 206, part: "xxxxx" });
});

test("sound of another scheme plays from any place in it", async () => {
  const reached = await program.page.evaluate(async () => {
    const audio = new Audio();
    const places: number[] = [];
    // Listens for errors as well, since a sound that fails to load would otherwise leave the test
    // waiting until its time is up.
    const happens = (name: string) =>
      new Promise((resolve, reject) => {
        audio.addEventListener(name, resolve, { once: true });
        audio.addEventListener("error", () => reject(new Error(audio.error?.message)), { once: true });
      });
    audio.src = "files://any/sound";
    // Before the metadata is there, setting `currentTime` only chooses where playing will start
    // and doesn't seek.
    await happens("loadedmetadata");
    // The places lie far ahead, then back, then ahead again, so reading the sound once from start
    // to end isn't enough.
    for (const place of [900, 20, 500]) {
      audio.currentTime = place;
      await happens("seeked");
      places.push(audio.currentTime);
    }
    return places;
  });
  expect(reached).toEqual([900, 20, 500]);
});

test("the program admits the page to a server, which sees no pre-flight", async () => {
  const text = await program.page.evaluate(
    async (address) => {
      // `PUT` and a header of its own make the browser ask first with `OPTIONS`, which would
      // appear in `requests` if it got to the server. A failed fetch becomes text and shows in the
      // comparison.
      const response = await fetch(`${address}/data`, { method: "PUT", headers: { "X-Test": "1" } }).catch(String);
      return typeof response === "string" ? response : response.text();
    },
    `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
  );
  expect({ text, requests }).toEqual({ text: "from the server", requests: ["PUT /data"] });
});

test("links lead nowhere without the program's leave", async () => {
  const address = program.page.url();
  await program.page.click("#outside");
  // This link adds nothing to the opened addresses below; what counts is that the page stays where
  // it is.
  await program.page.click("#away");
  await program.page.evaluate(() => {
    for (const address of ["https://popup.example/", "/second"]) window.open(address);
  });
  // The addresses may arrive in any order, so they are sorted. `/second` is told in the program's
  // scheme, not as a web address.
  await expect
    .poll(() => program.openedAddresses().toSorted())
    .toEqual(["https://outside.example/", "https://popup.example/", "ui://test/second"]);
  expect(program.page.url()).toBe(address);
  expect(program.page.context().pages()).toHaveLength(1);
});

test("downloads go where the program says", async () => {
  // The click doesn't wait for the file to be saved, so the result is polled.
  await program.page.click("#save");
  await expect.poll(() => program.downloads()).toEqual(["saved note.txt"]);
});

test("a second start hands over its arguments and ends", async () => {
  const launched = program.page.evaluate(() => bridge.launched());
  // The page handles evaluations in order, so once this one is back, `launched` has been called
  // and the second start can't come too early.
  await program.page.evaluate(() => 0);
  const [code] = await once(program.launch("open-this"), "exit");
  expect({ code, argument: await launched }).toEqual({ code: 0, argument: "open-this" });
});

test("a program that ends hears its page out, which may be busy", async () => {
  await program.page.evaluate(() => {
    addEventListener("pagehide", () => bridge.note("last words"));
    // The timer lets `evaluate` return before the page is blocked. For the next 1.5 seconds the
    // page can't run its `pagehide` listener, so the program has to wait for the last note.
    setTimeout(() => {
      for (const end = Date.now() + 1500; Date.now() < end; );
    });
  });
  await program.quit();
  expect(readFileSync(join(program.profile, "received.json"), "utf8")).toContain("last words");
  // The next test needs a running program again.
  await program.start();
});

test("after a kill the browser ends by itself, and the page's storage is still there", async () => {
  await program.page.evaluate(() => localStorage.setItem("kept", "yes"));
  await program.kill();
  // Chromium keeps this lock in its profile while it runs, so its absence shows that the old
  // browser has gone and a new one can take the profile.
  await expect.poll(() => readdirSync(join(program.profile, "browser"))).not.toContain("SingletonLock");
  // This file is left when the computer goes down while a second start is handing itself over.
  writeFileSync(join(program.profile, "launches", "cut-off.json"), "");
  // The empty file left above isn't valid JSON, and the start has to get past it.
  await program.start();
  expect(await program.page.evaluate(() => localStorage.getItem("kept"))).toBe("yes");
});
