import { getApiOrigin } from "../registry/apiOrigin.ts";
import { sessionProvider } from "../registry/sessionProvider.ts";

/** Posts one record to the client-log endpoint. Its own failures are never logged: that would report reporting. */
export function sendClientLogs(payload: Record<string, unknown>): void {
  if (typeof window === "undefined") return;
  void post(payload).catch(() => undefined);
}

async function post(payload: Record<string, unknown>): Promise<void> {
  await fetch(`${getApiOrigin()}/api/v1/client-logs`, {
    method: "POST",
    headers: { "Content-Type": "application/json", ...sessionProvider.getRequestHeaders() },
    body: JSON.stringify(payload),
    credentials: "include",
    // Lets a line leave that is posted while the page unloads.
    keepalive: true,
  });
}
