import { type Platform, pagePlatform } from "#core/base/registry/platform.ts";
import { copiedStorage } from "./copiedStorage.ts";

/** The platform of a page that belongs to an installed program. */
export const desktopPlatform: Platform = { ...pagePlatform, storage: copiedStorage, installed: true };
