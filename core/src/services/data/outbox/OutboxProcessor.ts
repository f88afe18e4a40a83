import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { messageOf } from "#core/base/logging/messageOf.ts";
import { sessionOwnsMirror } from "../mirror/owner.ts";
import { failureKind, mayHaveArrived } from "./failureKind.ts";
import { isTempId } from "./ids.ts";
import { getOutbox, OUTBOX_MAX_ATTEMPTS, type Outbox, type OutboxEntry } from "./Outbox.ts";

// biome-ignore lint/suspicious/noExplicitAny: each handler knows the payload of its own operation.
export type ReplayHandler = (payload: any) => Promise<void>;

type Outcome = "sent" | "skipped" | "failed" | "unreachable";

const FIRST_PAUSE_MS = 5000;
const LONGEST_PAUSE_MS = 5 * 60_000;

/** Sends the waiting writes, oldest first and one at a time. */
export class OutboxProcessor {
  readonly #handlers = new Map<string, ReplayHandler>();
  #draining: Promise<void> | undefined;
  #pendingDrain = false;
  #pauseMs = FIRST_PAUSE_MS;
  #retryTimer: ReturnType<typeof setTimeout> | undefined;

  registerHandler(domain: string, op: string, handler: ReplayHandler): void {
    this.#handlers.set(`${domain}:${op}`, handler);
  }

  /** Asks for a drain and returns at once. Any number of calls during one drain cause one more. */
  trigger(): void {
    if (this.#draining) this.#pendingDrain = true;
    else this.#draining = this.#drainUntilIdle();
  }

  /** Sends what waits, and settles when nothing more can be sent for now. On a silent network that takes long. */
  async drain(): Promise<void> {
    this.trigger();
    await this.#draining;
  }

  async #drainUntilIdle(): Promise<void> {
    do {
      this.#pendingDrain = false;
      try {
        await this.#drainOnce();
      } catch (error) {
        clientLogger.report.error("[OutboxProcessor] queue not readable", error);
        this.#retryLater();
      }
    } while (this.#pendingDrain);
    this.#draining = undefined;
  }

  async #drainOnce(): Promise<void> {
    const outbox = getOutbox();
    const heldRows = new Set<string>();
    let retry = false;
    for (const listed of await outbox.list()) {
      if (listed.attempts >= OUTBOX_MAX_ATTEMPTS) continue;
      // Since the list was read, the entry may be gone or have learnt its row's id.
      const entry = await outbox.find(listed.id);
      if (!entry || heldRows.has(rowOf(entry)) || waitsForCreate(entry)) continue;
      if (!sessionOwnsMirror()) return;
      const outcome = await this.processEntry(entry, outbox);
      // Later writes to a row never overtake earlier ones.
      if (outcome === "failed") heldRows.add(rowOf(entry));
      if (outcome === "failed" || outcome === "unreachable") retry = true;
      if (outcome === "unreachable") break;
    }
    if (retry) {
      this.#retryLater();
    } else {
      clearTimeout(this.#retryTimer);
      this.#retryTimer = undefined;
      this.#pauseMs = FIRST_PAUSE_MS;
    }
  }

  async processEntry(entry: OutboxEntry, outbox: Outbox): Promise<Outcome> {
    const { id, domain, op, payload } = entry;
    const handler = this.#handlers.get(`${domain}:${op}`);
    if (!handler) {
      clientLogger.error("[OutboxProcessor] no handler", { domain, op });
      return "skipped";
    }
    if (typeof payload !== "object" || payload === null) {
      await outbox.markFailed(id, "damaged payload");
      return "failed";
    }
    try {
      await handler(payload);
      await outbox.markDone(id);
      return "sent";
    } catch (failure) {
      const error = messageOf(failure);
      const kind = failureKind(failure);
      if (kind === "refused") await outbox.markFailed(id, error);
      else await outbox.markDelayed(id, error, mayHaveArrived(failure));
      const attempts = entry.attempts + (kind === "refused" ? 1 : 0);
      clientLogger.warn("[OutboxProcessor] drain failed", { domain, op, attempts, error });
      return kind === "unreachable" ? "unreachable" : "failed";
    }
  }

  /** The pauses grow with the time that passes, not with the writes that are made meanwhile. */
  #retryLater(): void {
    if (this.#retryTimer) return;
    this.#retryTimer = setTimeout(() => {
      this.#retryTimer = undefined;
      this.trigger();
    }, this.#pauseMs);
    this.#pauseMs = Math.min(this.#pauseMs * 2, LONGEST_PAUSE_MS);
  }
}

/** The record that an entry changes. Grades change the vocabulary entry. */
function rowOf({ domain, payload }: OutboxEntry): string {
  return `${domain === "review" ? "vocabulary" : domain}:${rowIdOf(payload)}`;
}

function rowIdOf(payload: unknown): string | undefined {
  const fields = (payload ?? {}) as Record<string, string> & { body?: { bookId?: string } };
  return (
    fields.tempId ??
    fields.bookmarkId ??
    fields.noteId ??
    fields.entryId ??
    fields.id ??
    fields.bookId ??
    fields.body?.bookId
  );
}

/** The backend doesn't know the row yet: its create waits as well, or was refused for good. */
function waitsForCreate({ op, payload }: OutboxEntry): boolean {
  return op !== "create" && isTempId(rowIdOf(payload));
}

const processor = new OutboxProcessor();

export function getOutboxProcessor(): OutboxProcessor {
  return processor;
}
