import type { Context } from "hono";
import type { Db } from "./database.ts";
import type { SignedInEnv } from "./Env.ts";

export type AnswerOnce = (c: Context<SignedInEnv>, carryOut: () => unknown) => Response;

const MAX_ID_LENGTH = 200;

/**
 * Carries a request out only once for each `X-Request-Id` of an account. The program repeats requests that got no
 * answer, and then gets the first result. A row and its answer are committed together.
 */
export function createAnswerOnce(db: Db): AnswerOnce {
  const findAnswer = db
    .prepare<[userId: string, requestId: string, path: string], string>(
      "SELECT answer FROM answered_requests WHERE user_id = ? AND request_id = ? AND path = ?",
    )
    .pluck();
  const keepAnswer = db.prepare(
    "INSERT INTO answered_requests (user_id, request_id, path, answer) VALUES (?, ?, ?, ?)",
  );

  const answer = db.transaction((userId: string, requestId: string, path: string, carryOut: () => unknown): string => {
    const first = requestId ? findAnswer.get(userId, requestId, path) : undefined;
    if (first !== undefined) return first;
    const text = JSON.stringify(carryOut());
    if (requestId) keepAnswer.run(userId, requestId, path, text);
    return text;
  });

  return (c, carryOut) => {
    const requestId = c.req.header("X-Request-Id")?.slice(0, MAX_ID_LENGTH) ?? "";
    const text = answer(c.var.account.id, requestId, c.req.path, carryOut);
    return c.body(text, 200, { "Content-Type": "application/json" });
  };
}
