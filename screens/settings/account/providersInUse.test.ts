import { expect, test } from "vitest";
import { providersInUse } from "./providersInUse.ts";

const openai = { provider: "openai", label: "OpenAI", model: "gpt-4o", hasKey: true };
const anthropic = { provider: "anthropic", label: "Anthropic", model: undefined, hasKey: true };
const unused = { ...openai, model: undefined };
const groq = { provider: "groq", label: "Groq", model: undefined, hasKey: false };

test.each([
  ["nobody", { provider: "none" }, [unused, anthropic]],
  ["one for everything", { provider: "openai", features: { chat: "openai" } }, [openai, anthropic]],
  ["another one for the chat", { provider: "openai", features: { chat: "groq" } }, [openai, groq, anthropic]],
  ["the chat only", { provider: "none", features: { chat: "anthropic" } }, [anthropic, unused]],
])("%s", (_name, config, rows) => {
  const apiKeys = { openai: "sk-openai", anthropic: "sk-ant", kimi: "" };
  expect(providersInUse({ apiKeys, model: "gpt-4o", ...config })).toEqual(rows);
});
