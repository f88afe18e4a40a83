/** One logged value as text: texts as they are, everything else as JSON. */
export function formatArg(arg: unknown): string {
  if (typeof arg === "string") return arg;
  const seen = new WeakSet<object>();
  try {
    const json = JSON.stringify(arg, (_key, value: unknown) => {
      if (typeof value !== "object" || value === null) return value;
      if (seen.has(value)) return "[Circular]";
      seen.add(value);
      return value instanceof Error ? errorToPlain(value) : value;
    });
    return json ?? "";
  } catch {
    return plainText(arg);
  }
}

/** An error's name, message and stack, then whatever else was set on it (a `code`, a `cause`). */
export function errorToPlain(error: Error): Record<string, unknown> {
  const plain: Record<string, unknown> = { name: error.name, message: error.message };
  if (error.stack) plain.stack = error.stack;
  for (const field of Object.getOwnPropertyNames(error)) {
    if (field !== "name" && field !== "message" && field !== "stack") {
      plain[field] = (error as unknown as Record<string, unknown>)[field];
    }
  }
  return plain;
}

function plainText(value: unknown): string {
  try {
    return String(value);
  } catch {
    return Object.prototype.toString.call(value);
  }
}
