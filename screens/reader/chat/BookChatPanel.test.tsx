// @vitest-environment happy-dom
import { act } from "react";
import { Route, Routes } from "react-router";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import { installMemoryObjectStore } from "#core/base/storage/testing/memoryObjectStore.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import { adoptMirror } from "#core/data/person/adoptMirror.ts";
import { installMemoryDatabase, type MemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { appendChatMessage, loadChatHistory, newChatTurn } from "#core/study/chat/chatHistory.ts";
import { useChatPassageStore } from "#core/study/chat/useChatPassageStore.ts";
import { saveCapabilityVerdict } from "#core/study/llm/capability/capabilityVerdicts.ts";
import { saveTranslationConfig } from "#core/study/llm/config/translationConfig.ts";
import { byTestId, click, settle, type } from "#design/testing/render.ts";
import { controlNames } from "#screens/testing/controlNames.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { BookChatPanel } from "./BookChatPanel.tsx";

/** What the model says to each question, and the whole conversation that came with it. */
let model: Record<string, PromiseWithResolvers<Response>>;
let sent: string[][];
/** What came with each question of the book. */
let contexts: string[];
let asked: AbortSignal | null | undefined;
let memory: MemoryDatabase;

beforeEach(async () => {
  [model, sent, contexts] = [{}, [], []];
  memory = installMemoryDatabase();
  installMemoryPlatform();
  installMemoryObjectStore();
  await adoptMirror({ id: "ann", isGuest: false });
  const customEndpoint = "https://models.test/v1/chat/completions";
  await saveTranslationConfig({ provider: "custom", apiKeys: { custom: "k" }, model: "m", customEndpoint });
  useReaderStore.getState().setBook({ id: "local_a", title: "Die Nacht", language: "de" } as Book);
  vi.stubGlobal("fetch", (_url: string, { body, signal }: RequestInit) => {
    asked = signal;
    const contents: string[] = JSON.parse(String(body)).messages.map(({ content }: { content: string }) => content);
    contexts.push(contents.filter((content) => content.startsWith("The user")).join());
    // What the reader says in a row comes as one message.
    const said = contents.slice(1).flatMap((content) => content.split("\n\n"));
    sent.push(said.filter((text) => text && !text.startsWith("The user")));
    const question = said.at(-1) ?? "";
    model[question] = Promise.withResolvers();
    return model[question].promise;
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
  memory.close();
});

async function ask(question: string): Promise<void> {
  type(byTestId<HTMLTextAreaElement>("chat-input"), question);
  click(byTestId("chat-send"));
  await settle();
}

const pieceOf = (text: string) => `data: ${JSON.stringify({ choices: [{ delta: { content: text } }] })}\n\n`;

async function answer(question: string, text: string, isWhole = true): Promise<void> {
  model[question]?.resolve(new Response(pieceOf(text) + (isWhole ? "data: [DONE]\n\n" : "")));
  await settle();
}

const shown = () => [...document.querySelectorAll("[data-testid=chat-message]")].map(({ textContent }) => textContent);
const stored = async () => (await loadChatHistory("local_a")).map(({ content }) => content);

test("only the newest question is answered, and the conversation is there when the panel opens again", async () => {
  await showScreen(<BookChatPanel />);
  for (const question of ["  ", "Warum?", "Wann?", "Wer?"]) await ask(question);
  expect(byTestId<HTMLTextAreaElement>("chat-input").value).toBe("");
  await answer("Warum?", "Darum.");
  model["Wann?"]?.reject(new Error("too late"));
  await settle();
  // The answer that is on its way has its place below the questions.
  expect(shown()).toEqual(["Warum?", "Wann?", "Wer?", ""]);
  await answer("Wer?", "Anna.");
  const conversation = ["Warum?", "Wann?", "Wer?", "Anna."];
  expect([shown(), await stored()]).toEqual([conversation, conversation]);
  expect(useReaderStore.getState().toastMessage).toBeNull();

  // A question that was only begun is kept as well.
  type(byTestId<HTMLTextAreaElement>("chat-input"), "Wo");
  document.body.replaceChildren();
  await showScreen(<BookChatPanel />);
  expect([shown(), byTestId<HTMLTextAreaElement>("chat-input").value]).toEqual([conversation, "Wo"]);
  await ask("Wo?");
  expect(sent.at(-1)).toEqual([...conversation, "Wo?"]);
});

test("an answer is read as it arrives, but never the line that quotes the book", async () => {
  await showScreen(<BookChatPanel />);
  await ask("Wer?");
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
  model["Wer?"]?.resolve(new Response(readable));
  const pieces = writable.getWriter();
  for (const [piece, seen] of [
    ["An", "An"],
    ["na.\n\n> C", "Anna."],
    ["ITE: Anna kommt.", "Anna."],
  ] as const) {
    await pieces.write(new TextEncoder().encode(pieceOf(piece)));
    await settle();
    await expect.poll(() => act(async () => shown())).toEqual(["Wer?", seen]);
  }
  expect(await stored()).toEqual(["Wer?"]);
});

test.each([
  ["## So\n> Das *en* steht für **du beurre**, `le` nicht.", "So\nDas en steht für du beurre, le nicht."],
  ["* eins\n* zwei: **zw", "- eins\n- zwei: zw"],
  ["这里的*en*是代词", "这里的en是代词"],
  ["Nicht *gehte, 2*3*4, `Oh!' und `no'.", "Nicht *gehte, 2*3*4, `Oh!' und `no'."],
  ["Das Zeichen (*) führt zur Note (*), рысь*, рать*.", "Das Zeichen (*) führt zur Note (*), рысь*, рать*."],
])("an answer is plain text, also where the model has written %j", async (written, seen) => {
  await showScreen(<BookChatPanel />);
  await ask("**Was**?");
  await answer("**Was**?", written);
  expect(shown()).toEqual(["**Was**?", seen]);
});

test("whoever has scrolled back reads on there while an answer arrives, and is at the end with the next question", async () => {
  await showScreen(<BookChatPanel />);
  await ask("Wer?");
  const list = byTestId("chat-messages");
  Object.defineProperties(list, { scrollHeight: { value: 500 }, clientHeight: { value: 100 } });
  list.scrollTop = 50;
  act(() => void list.dispatchEvent(new Event("scroll")));
  await answer("Wer?", "Anna.");
  expect([shown(), list.scrollTop]).toEqual([["Wer?", "Anna."], 50]);
  await ask("Wann?");
  expect(list.scrollTop).toBe(500);
});

test("an answer that was cut off, or has no word, is asked for again, and isn't kept", async () => {
  await showScreen(<BookChatPanel />);
  await ask("Wer?");
  await answer("Wer?", "Anna.");
  await ask("Warum?");
  for (const [text, isWhole, seen] of [
    ["Dar", false, ["Dar"]],
    ["", false, []],
    [" ", true, []],
  ] as const) {
    await answer("Warum?", text, isWhole);
    expect(shown()).toEqual(["Wer?", "Anna.", "Warum?", ...seen]);
    click(byTestId("chat-retry"));
    await settle();
  }
  const asked = ["Wer?", "Anna.", "Warum?"];
  expect(sent.slice(1)).toEqual([asked, asked, asked, asked]);
  await answer("Warum?", "Darum.");
  const conversation = ["Wer?", "Anna.", "Warum?", "Darum."];
  expect([shown(), await stored()]).toEqual([conversation, conversation]);
  const canRetry = () => document.querySelector("[data-testid=chat-retry]") !== null;
  expect(canRetry()).toBe(false);
  await ask("Wann?");
  await answer("Wann?", "Nach", false);
  expect(canRetry()).toBe(true);
  expect(byTestId("chat-incomplete").textContent).toContain("Answer was cut off");
  expect(controlNames(document.body)).toEqual(["Close", "Retry", "Change", "Ask about this page…", "Send"]);
  // After another question, the answer that was cut off can't be asked for again.
  await ask("Wo?");
  await answer("Wo?", "Hier.");
  expect(canRetry()).toBe(false);
});

test.each([
  ["was read before", false],
  ["is read with the question", true],
])("what is asked before the conversation so far is there stands below it, once, if that %s", async (_when, isLate) => {
  await appendChatMessage("local_a", newChatTurn("user", "Wer?"), 0);
  const select = memory.database.select.bind(memory.database);
  const loading = Promise.withResolvers<void>();
  vi.spyOn(memory.database, "select").mockImplementation(async (sql, params) => {
    const rows = select(sql, params);
    if (!sql.includes("hybrid_chat_messages")) return rows;
    await loading.promise;
    return isLate ? select(sql, params) : rows;
  });
  await showScreen(<BookChatPanel />);
  await ask("Warum?");
  expect(shown()).toEqual(["Warum?", ""]);
  loading.resolve();
  await answer("Warum?", "Darum.");
  expect(shown()).toEqual(["Wer?", "Warum?", "Darum."]);
});

test("a model that is still thinking when the panel closes is told to stop", async () => {
  const screen = await showScreen(
    <Routes>
      <Route path="/" element={<BookChatPanel />} />
      <Route path="*" element={null} />
    </Routes>,
  );
  await ask("Wer?");
  expect(asked?.aborted).toBe(false);
  act(() => screen.navigate("/away"));
  expect(asked?.aborted).toBe(true);
});

test("the sentence that an answer rests on leads to its page, and isn't read as a part of the answer", async () => {
  openPage("Es regnet. Anna kommt.");
  const goToPage = vi.fn(async () => {});
  useReaderStore.setState({ goToPage, activePanel: "chat" });
  await showScreen(<BookChatPanel />);
  await ask("Wer?");
  await answer("Wer?", "Anna.\nCITE: Anna kommt.");
  expect(shown()).toEqual(["Wer?", "Anna."]);
  expect(byTestId("chat-cite").textContent).toBe("Anna kommt.Page 1 · paragraph 1");
  // In a new layout the quoted sentence is on another page.
  const { sentenceReader } = useReaderStore.getState();
  const sentences = (await sentenceReader!.getAllSentences()).map((sentence) => ({ ...sentence, pageNumber: 2 }));
  vi.spyOn(sentenceReader!, "getAllSentences").mockResolvedValue(sentences);
  const pages = [0, 11].map((rawStart, at) => ({ pageNumber: at + 1, firstSentenceIdx: at, rawStart }));
  act(() => useReaderStore.setState({ pageIndex: { pages } }));
  await settle();
  expect(byTestId("chat-cite").textContent).toContain("Page 2");
  click(byTestId("chat-cite"));
  expect([goToPage.mock.calls, useReaderStore.getState().activePanel]).toEqual([[[2]], "none"]);
});

test("a sentence that is still looked for when the next answer comes takes nothing from that one", async () => {
  openPage("Es regnet. Anna kommt.");
  const { sentenceReader } = useReaderStore.getState();
  const sentences = await sentenceReader!.getAllSentences();
  const late = Promise.withResolvers<typeof sentences>();
  vi.spyOn(sentenceReader!, "getAllSentences").mockReturnValueOnce(late.promise);
  await showScreen(<BookChatPanel />);
  await ask("Wer?");
  await answer("Wer?", "Anna.\nCITE: Anna kommt.");
  await ask("Und das Wetter?");
  await answer("Und das Wetter?", "\nCITE: Es regnet.");
  await act(async () => late.resolve(sentences));
  const cited = [...document.querySelectorAll("[data-testid=chat-cite]")].map(({ textContent }) => textContent);
  expect(cited).toEqual([expect.stringContaining("Anna kommt."), expect.stringContaining("Es regnet.")]);
});

test("a model that knows little is said to", async () => {
  const said = async () => {
    document.body.replaceChildren();
    await showScreen(<BookChatPanel />);
    return [byTestId("drawer-header").textContent, document.querySelector("[data-testid=chat-weak]")?.textContent];
  };
  expect(await said()).toEqual(["Chatm", undefined]);
  saveCapabilityVerdict("m", "weak");
  expect(await said()).toEqual(["Chatm", expect.stringContaining("scored Weak")]);
});

test("what is asked about can be changed: the page, the passage that was selected last, the whole book", async () => {
  useChatPassageStore.getState().setPassage("local_a", "Es war Nacht.");
  useReaderStore.setState({ currentPage: { ...openPage("Es war Nacht."), pageNumber: 4 } });
  await showScreen(<BookChatPanel />);
  const scopes = [0, 1, 2, 3].map((presses) => {
    if (presses > 0) click(byTestId("chat-scope-change"));
    return byTestId("chat-scope").textContent;
  });
  const read = "Only what I have read (to page 4)";
  expect(scopes).toEqual([read, "Selected passage", "Whole book", read].map((scope) => expect.stringContaining(scope)));
  act(() => useReaderStore.setState({ currentPage: { ...openPage("Es hellt auf."), pageNumber: 12 } }));
  expect(byTestId("chat-scope").textContent).toBe(scopes[0]?.replace("4", "12"));
  click(byTestId("chat-scope-change"));
  await ask("Wann?");
  expect(contexts.at(-1)).toContain("Es war Nacht.");
});

test("a question that fails is told, and no answer is waited for any more", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  await showScreen(<BookChatPanel />);
  await ask("Wer?");
  model["Wer?"]?.resolve(new Response("{}", { status: 401 }));
  await settle();
  expect(shown()).toEqual(["Wer?"]);
  expect(useReaderStore.getState().toastMessage).toContain("key");
});

test("without a model that can chat the panel leads to the settings", async () => {
  const { visited } = installMemoryPlatform();
  await saveTranslationConfig({ provider: "none", apiKeys: {}, model: "" });
  await showScreen(<BookChatPanel />);
  expect(document.querySelector("[data-testid=chat-input]")).toBeNull();
  click(byTestId("chat-unavailable").parentElement!.querySelector("button")!);
  expect(visited).toEqual(["/settings#ai"]);
});
