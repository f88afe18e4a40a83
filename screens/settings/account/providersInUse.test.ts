import { expect, test } from "vitest";
import { providersInUse } from "./providersInUse.ts";

const openai = { provider: "openai", label: "OpenAI", model: "gpt-4o", hasKey: true };
const anthropic = { provider: "anthropic", label: "Anthropic", model: undefined, hasKey: false };

test.each([
  ["nobody", { provider: "none" }, []],
  ["one for everything", { provider: "openai", features: { chat: "openai" } }, [openai]],
  ["another one for the chat", { provider: "openai", features: { chat: "anthropic" } }, [openai, anthropic]],
  ["the chat only", { provider: "none", features: { chat: "anthropic" } }, [anthropic]],
])("%s", (_name, config, rows) => {
  const apiKeys = { openai: "sk-openai", anthropic: "sk-ant" };
  expect(providersInUse({ apiKeys, model: "gpt-4o", ...config })).toEqual(rows);
});
