import { type Platform, pagePlatform } from "#core/base/registry/platform.ts";

/** The page is that of an installed program. */
export const desktopPlatform: Platform = { ...pagePlatform, installed: true };
