import type { TranslationConfig } from "#core/study/llm/types.ts";
import type { Program } from "../driver.ts";
import type { ModelServer } from "../model-server/startModelServer.ts";

/** Stores settings as an older version did: the program seals their keys when it reads them. */
export async function storeModelSettings({ page }: Program, config: Partial<TranslationConfig>): Promise<void> {
  await page.evaluate((record) => localStorage.setItem("corvane-translation-config", record), JSON.stringify(config));
}

/** Has all features answered by the server, as a provider with an address and a key. */
export function connectModels(program: Program, server: ModelServer): Promise<void> {
  const customEndpoint = server.openAiEndpoint;
  return storeModelSettings(program, { provider: "custom", apiKeys: { custom: "key" }, model: "m", customEndpoint });
}

export async function openChat({ page }: Program): Promise<void> {
  await page.locator('[data-instance="reader-menu-btn"]').click();
  await page.getByTestId("chat-btn").click();
}

export async function askBook({ page }: Program, question: string): Promise<void> {
  await page.getByTestId("chat-input").fill(question);
  await page.keyboard.press("Enter");
}
