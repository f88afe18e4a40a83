import { platform } from "#core/base/registry/platform.ts";

export type SettingsSectionId = "account" | "reading" | "ai" | "language" | "voice" | "updater";

export const openAiSettings = (): void => openSection("ai");
export const openLanguageSettings = (): void => openSection("language");
export const openReadingSettings = (): void => openSection("reading");

function openSection(id: SettingsSectionId): void {
  platform.navigate(`/settings#${id}`);
}
