import type { Context } from "hono";
import { fold } from "#core/data/backend/listing.ts";

const DAY_MS = 86_400_000;
const WINDOW_DAYS = new Map([
  ["week", 7],
  ["month", 30],
  ["quarter", 90],
  ["year", 365],
]);
const MAX_PAGE_SIZE = 1000;

export interface ListQuery {
  /** How many rows a page has; -1 for no limit. */
  limit: number;
  offset: number;
  /** The searched text, folded; null for all rows. */
  q: string | null;
  lang: string | null;
  /** The start of the time window; empty, which is before all times, without one. */
  since: string;
}

/** The parameters that every list takes, ready to be bound. */
export function listQuery(c: Context): ListQuery {
  const { page, pageSize, q, lang, time } = c.req.query();
  const limit = pageSize === undefined ? -1 : clamp(Number(pageSize), 1, MAX_PAGE_SIZE);
  const days = WINDOW_DAYS.get(time ?? "");
  return {
    limit,
    offset: limit === -1 ? 0 : (clamp(Number(page), 1, 1e9) - 1) * limit,
    q: fold(q?.trim() ?? "") || null,
    lang: lang && lang !== "all" ? lang : null,
    since: days ? new Date(Date.now() - days * DAY_MS).toISOString() : "",
  };
}

function clamp(value: number, min: number, max: number): number {
  return Number.isFinite(value) ? Math.min(max, Math.max(min, Math.trunc(value))) : min;
}
