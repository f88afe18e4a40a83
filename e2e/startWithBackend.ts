import type { UploadCreateBody } from "#core/data/backend/records/books.ts";
import type { LoggedRequest } from "../local-backend/Control.ts";
import { type LocalBackend, startLocalBackend } from "../local-backend/startLocalBackend.ts";
import { startProgram } from "./driver.ts";

export interface Account {
  username: string;
  email: string;
  password: string;
}

export const ANNA: Account = { username: "Anna", email: "anna@corvane.test", password: "Regen77" };
export const BEN: Account = { username: "Ben", email: "ben@corvane.test", password: "Sonne88" };

export const BOOKS_PATH = "/api/v1/users/me/books";

/** Starts the program on a backend of its own. `start` starts it once more, as on another computer. */
export async function startWithBackend(env: Record<string, string> = {}) {
  const backend = await startLocalBackend({ control: 0 });
  const start = () => startProgram({ env: { CORVANE_BACKEND_ORIGIN: backend.origin, ...env } });
  return { backend, start, program: await start() };
}

/** The requests that change something, without the program's own reports of what went wrong. */
export function writesTo({ control }: LocalBackend): LoggedRequest[] {
  return control!.requests.filter(({ method, path }) => method !== "GET" && !path.endsWith("/client-logs"));
}

/** Sends a request to the backend past the program. */
export async function send(method: string, backend: LocalBackend, path: string, body?: object, token = "") {
  const headers = { "Content-Type": "application/json", Authorization: `Bearer ${token}` };
  const response = await fetch(backend.origin + path, { method, headers, body: body && JSON.stringify(body) });
  return response.status === 204 ? undefined : response.json();
}

/** Makes the account and gives a session of it. */
export async function register(backend: LocalBackend, account: Account): Promise<{ userId: string; token: string }> {
  const { userId } = await send("POST", backend, "/api/v1/auth/register", account);
  const code = backend.codes().at(-1)?.code;
  const { sessionToken } = await send("POST", backend, "/api/v1/auth/register/verify", { userId, code });
  return { userId, token: sessionToken };
}

export async function addCloudBook(
  backend: LocalBackend,
  token: string,
  book: { title: string; text: string } & Partial<UploadCreateBody>,
): Promise<string> {
  const body = { action: "create", language: "en", contentHash: book.title, toc: [], ...book };
  return (await send("POST", backend, BOOKS_PATH, body, token)).book.id;
}
