import { expect, test } from "vitest";
import { startProgram } from "../driver.ts";
import { startModelServer } from "./startModelServer.ts";

/** Asks the server from within the page. */
async function ask({ endpoint, ...request }: { endpoint: string; content: string; stream?: boolean }) {
  const { content, stream } = request;
  const response = await fetch(endpoint, {
    method: "POST",
    headers: { "Content-Type": "application/json", Authorization: "Bearer key", "x-api-key": "key" },
    body: JSON.stringify({ model: "m", stream, messages: [{ role: "user", content }] }),
  });
  let body = "";
  try {
    for await (const piece of response.body!.pipeThrough(new TextDecoderStream())) body += piece;
  } catch {
    body += "(broken)";
  }
  return { status: response.status, body };
}

const wordsOf = (body: string) => [...body.matchAll(/"(?:content|text)":"(.+?)"/g)].map(([, words]) => words);

test("the program's page gets prepared answers and faults on both wires", async () => {
  const server = await startModelServer();
  const { page } = await startProgram();
  const { openAiEndpoint, anthropicEndpoint } = server;
  server.answer("Haus", "ein großes Haus");
  server.answer("Haus", { status: 429, message: "slow down" }, 1);
  server.answer(/^Baum/, (prompt) => ({ text: [prompt, "!"], cut: true, crLf: true }));

  const limited = await page.evaluate(ask, { endpoint: openAiEndpoint, content: "Haus" });
  expect(limited).toEqual({ status: 429, body: '{"error":{"message":"slow down"}}' });
  for (const endpoint of [openAiEndpoint, anthropicEndpoint]) {
    const whole = await page.evaluate(ask, { endpoint, content: "Haus" });
    expect(wordsOf(whole.body)).toEqual(["ein großes Haus"]);
    const streamed = await page.evaluate(ask, { endpoint, content: "Haus", stream: true });
    expect(wordsOf(streamed.body)).toEqual(["ein ", "großes ", "Haus"]);
    expect(streamed.body).toMatch(/(\[DONE\]|"message_stop"})\n\n$/);
    const cut = await page.evaluate(ask, { endpoint, content: "Baum", stream: true });
    expect(wordsOf(cut.body)).toEqual(["Baum", "!"]);
    expect(cut.body).toMatch(/\r\n\r\n\(broken\)$/);
    expect(cut.body).not.toMatch(/\[DONE\]|message_stop/);
  }
  expect((await page.evaluate(ask, { endpoint: openAiEndpoint, content: "Wald" })).status).toBe(400);
  expect(server.requests).toHaveLength(8);
  expect(server.requests[0]).toMatchObject({ headers: { authorization: "Bearer key" }, body: { model: "m" } });
  await server.close();
});

test("it passes for a runtime of this computer", async () => {
  const server = await startModelServer({ models: [{ id: "small", sizeBytes: 5, thinking: true }] });
  const get = async (path: string, init?: RequestInit) => (await fetch(server.origin + path, init)).json();
  expect(await get("/v1/models")).toMatchObject({ object: "list", data: [{ id: "small" }] });
  expect(await get("/api/tags")).toMatchObject({ models: [{ name: "small", size: 5 }] });
  expect(await get("/api/version")).toEqual({ version: expect.any(String) });
  const shown = await get("/api/show", { method: "POST", body: '{"model":"small"}' });
  expect(shown.capabilities).toContain("thinking");

  server.answerAt("/v1/models", { headersAfterMs: 60_000 });
  await expect(get("/v1/models", { signal: AbortSignal.timeout(100) })).rejects.toThrow("timeout");
  await server.close();
});
