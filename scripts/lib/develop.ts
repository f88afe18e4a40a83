import { spawn } from "node:child_process";
import { join } from "node:path";
import { createServer } from "vite";
import { startLocalBackend } from "../../local-backend/startLocalBackend.ts";
import { entryPage } from "../../main/app-scheme/entryPage.ts";
import { buildProgram } from "./build.mjs";
import { ROOT } from "./node24.mjs";
import { programCommand } from "./program.mjs";

const configured = process.env.CORVANE_BACKEND_ORIGIN;
const backend =
  configured === undefined
    ? await startLocalBackend({ dataDir: join(ROOT, ".cache", "dev-backend"), port: 31850 })
    : undefined;
const backendOrigin = configured ?? backend?.origin;

const server = await createServer({
  root: ROOT,
  server: { host: "127.0.0.1" },
  plugins: [{ name: "backend-origin", transformIndexHtml: (html) => withBackendOrigin(html) }],
});
await server.listen();
const address = server.resolvedUrls?.local[0] ?? "";
console.log(`Component gallery: ${address}design-system/gallery/`);

/** The gallery's page has no place for it. */
function withBackendOrigin(html: string): string {
  return html.includes("corvane-backend-origin") ? entryPage(html, backendOrigin) : html;
}

await buildProgram();
const { command, args, env } = programCommand(process.argv.slice(2));
const program = spawn(command, args, {
  env: { ...env, CORVANE_DEV_SERVER: address, CORVANE_BACKEND_ORIGIN: backendOrigin },
  stdio: ["inherit", "inherit", "inherit", "ipc"],
});
program.on("exit", async (code) => {
  await Promise.all([server.close(), backend?.close()]);
  process.exit(code ?? 1);
});
