import { app } from "electron";

/** Development and production builds run side by side: each has its own sign-in scheme, updates and data. */
export const IS_DEV_CHANNEL = !app.isPackaged || app.getVersion().includes("-dev");
