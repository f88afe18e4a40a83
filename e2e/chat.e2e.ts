/*
 * Drives the reader's chat from the page down to a real HTTP server on this computer, once with
 * answers that the test scripts and once with a server that the page can't use. In the first test
 * an answer has to be given to the model server before its question is asked. The steps share one
 * conversation, so each expected list of messages builds on the one before.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, test } from "vitest";
import { signOut } from "./app/account.ts";
import { askBook, connectModels, openChat, storeModelSettings } from "./app/models.ts";
import { openBook, pageCount, pageNumber, shownText } from "./app/reader.ts";
import { waitForShelf } from "./app/shelf.ts";
import { startModelServer } from "./model-server/startModelServer.ts";
import { startWithBooks } from "./startWithBooks.ts";
import { story } from "./story.ts";

test("an answer turns to the sentence that it rests on, and is there after a restart", async () => {
  const server = await startModelServer();
  const { program, addLocalBook, backend } = await startWithBooks();
  // Looks up the page at each call, since a restart replaces it and polling needs fresh texts.
  const messages = () => program.page.getByTestId("chat-message").allTextContents();
  const bookId = addLocalBook("Ida", story("Ida", 300));
  await openBook(program, bookId);
  await pageCount(program);
  await openChat(program);
  await program.page.getByTestId("chat-unavailable").waitFor();
  await connectModels(program, server);
  await openChat(program);

  const sentence = "Ida went on at number 200.";
  server.answer("Where is she?", { text: ["At number", " 200.", `\nCITE: ${sentence}`], crLf: true });
  await askBook(program, "Where is she?");
  await program.click("chat-cite");
  await program.page.getByTestId("chat-panel").waitFor({ state: "detached" });
  await expect.poll(() => shownText(program)).toContain(sentence);
  // A page after the first shows that the citation moved the reader, not that the sentence was in
  // view from the start.
  expect(await pageNumber(program)).toBeGreaterThan(1);

  server.answer("And then?", { text: ["She went"], cut: true }, 1);
  await openChat(program);
  await askBook(program, "And then?");
  await program.page.getByTestId("chat-incomplete").waitFor();
  // The answer came in three pieces, but its CITE line is missing here: it becomes the button and
  // is not shown as text.
  const before = ["Where is she?", "At number 200.", "And then?"];
  expect(await messages()).toEqual([...before, "She went"]);
  server.answer("And then?", "She went home.");
  await program.click("chat-retry");
  // The retry replaces the broken-off "She went" and doesn't repeat the question, so there are
  // still four messages.
  await expect.poll(messages).toEqual([...before, "She went home."]);

  await program.restart();
  await openBook(program, bookId);
  await openChat(program);
  await expect.poll(messages).toEqual([...before, "She went home."]);

  // A question that takes the place of another is the only one to be answered.
  server.answer("First?", { text: Array(1000).fill("One "), pauseMs: 100 });
  server.answer("Second?", "Two.");
  await askBook(program, "First?");
  // The first answer must have begun to show, or the second question would not interrupt anything.
  await expect.poll(messages).toContainEqual(expect.stringMatching(/^One/));
  await askBook(program, "Second?");
  // "First?" stays, but the part of its answer that was already shown has to vanish.
  await expect.poll(messages).toEqual([...before, "She went home.", "First?", "Second?", "Two."]);

  await program.click("chat-close");
  await program.goTo("/");
  await waitForShelf(program);
  await signOut(program);
  await expect.poll(() => program.page.evaluate(() => localStorage.getItem("corvane-translation-config"))).toBeNull();
  await server.close();
  await backend.close();
});

test("a server that admits no pages is told from one that isn't there", async () => {
  // The reply succeeds but carries no Access-Control-Allow-Origin header, so the browser withholds
  // it from a page of another origin.
  const closed = createServer((_request, response) => response.end("{}"));
  await new Promise<void>((resolve) => closed.listen(0, "127.0.0.1", resolve));
  const { program, addLocalBook, backend } = await startWithBooks();
  const { port } = closed.address() as AddressInfo;
  const customEndpoint = `http://127.0.0.1:${port}/v1/chat/completions`;
  await storeModelSettings(program, { provider: "custom", apiKeys: { custom: "key" }, customEndpoint });
  await openBook(program, addLocalBook("Ida", story("Ida", 30)));
  await openChat(program);
  await askBook(program, "Who?");
  await program.page.getByText("allow all origins").waitFor();
  // The first notice must be gone before the next question, so that the two failures are told
  // apart.
  await program.page.getByText("allow all origins").waitFor({ state: "detached" });
  // Once this resolves, nobody listens on the port, and the same question fails for the other
  // reason.
  await new Promise((resolve) => closed.close(resolve));
  await askBook(program, "Who?");
  await program.page.getByText("temporarily unavailable").waitFor();
  await backend.close();
});
