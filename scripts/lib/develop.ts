import { join } from "node:path";
import { createServer } from "vite";
import { mailAsLine } from "../../local-backend/mail.ts";
import { startLocalBackend } from "../../local-backend/startLocalBackend.ts";
import { entryPage } from "../../main/app-scheme/entryPage.ts";
import { buildProgram } from "./build.mjs";
import { ROOT } from "./node24.mjs";
import { runInPlace } from "./processes.mjs";
import { programCommand } from "./program.mjs";

const configured = process.env.CORVANE_BACKEND_ORIGIN;
const backend =
  configured === undefined
    ? await startLocalBackend({
        dataDir: join(ROOT, ".cache", "dev-backend"),
        port: 31850,
        onMail: (mail) => console.log(mailAsLine(mail)),
      })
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

/** Writes the backend's origin into a page, unless it is the gallery's, which has no place for it. */
function withBackendOrigin(html: string): string {
  return html.includes("corvane-backend-origin") ? entryPage(html, backendOrigin) : html;
}

await buildProgram();
const { env, ...program } = programCommand(process.argv.slice(2));
runInPlace({ ...program, env: { ...env, CORVANE_DEV_SERVER: address, CORVANE_BACKEND_ORIGIN: backendOrigin } }, () =>
  Promise.all([server.close(), backend?.close()]),
);
