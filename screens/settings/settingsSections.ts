import type { ComponentType } from "react";
import type { LabelText } from "#screens/labelText.ts";

export type SettingsSectionId = "account" | "reading" | "ai" | "language" | "voice" | "updater";

export interface SettingsSection {
  label: LabelText;
  icon: string;
  badge?: LabelText;
  /** By `lazyComponent`: only the section that is looked at is loaded. */
  body: ComponentType;
}

/** The sections of the settings in the order of their list. One that isn't here does not exist yet. */
export const SETTINGS_SECTIONS: Partial<Record<SettingsSectionId, SettingsSection>> = {};
