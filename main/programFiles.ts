import { join } from "node:path";

/** The folder of the built main script; the other parts of the program lie in it and beside it. */
const SCRIPT_FOLDER = import.meta.dirname;

export const BRIDGE_SCRIPT = join(SCRIPT_FOLDER, "bridge.cjs");
export const UI_FOLDER = join(SCRIPT_FOLDER, "..", "dist");
export const LOCAL_BACKEND = join(SCRIPT_FOLDER, "..", "local-backend", "server.ts");
export const SYNTHESIS_SCRIPT = join(SCRIPT_FOLDER, "tts-synth-uproc.js");
/** Where a program that isn't installed has its sources. */
export const SOURCE_FOLDER = join(SCRIPT_FOLDER, "..");
