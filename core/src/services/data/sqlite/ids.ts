import { hexOf } from "#core/base/bytes/hexOf.ts";

export const LOCAL_PREFIX = "local_";
const TEMP_PREFIX = "temp_";

/** A UUID of version 4 in lower case. */
export function newUuid(): string {
  // `randomUUID` exists in secure contexts only, `getRandomValues` everywhere.
  if (typeof crypto.randomUUID === "function") return crypto.randomUUID();
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  bytes[6] = (bytes[6]! & 0x0f) | 0x40;
  bytes[8] = (bytes[8]! & 0x3f) | 0x80;
  const hex = hexOf(bytes);
  return [hex.slice(0, 8), hex.slice(8, 12), hex.slice(12, 16), hex.slice(16, 20), hex.slice(20)].join("-");
}

/** The id of a book that stays on this computer, and of every row that hangs on such a book. */
export function newLocalId(uuid = newUuid()): string {
  return LOCAL_PREFIX + uuid;
}

/** The id of a cloud book's row until the backend has accepted it and given it one of its own. */
export function newTempId(uuid = newUuid()): string {
  return TEMP_PREFIX + uuid;
}

export function isLocalOnlyId(value: unknown): boolean {
  return typeof value === "string" && value.startsWith(LOCAL_PREFIX);
}

export function isTempId(value: unknown): boolean {
  return typeof value === "string" && value.startsWith(TEMP_PREFIX);
}
