/** An error as a record that JSON can show: JSON itself writes an error as `{}`. */
export type PlainError = { name: string; message: string; stack?: string; [field: string]: unknown };

export function errorToPlain(error: Error): PlainError {
  return plainWithin(error, []);
}

function plainWithin(error: Error, parents: Error[]): PlainError {
  const plain: PlainError = { name: error.name, message: error.message };
  if (error.stack) plain.stack = error.stack;
  const path = [...parents, error];
  for (const [key, value] of Object.entries(error)) {
    if (key === "name" || key === "message" || key === "stack") continue;
    if (!(value instanceof Error)) plain[key] = value;
    else plain[key] = path.includes(value) ? "[Circular]" : plainWithin(value, path);
  }
  return plain;
}

/** JSON text of any value; never throws. */
export function safeStringify(value: unknown): string {
  const visited = new Set<object>();
  const show = (_key: string, field: unknown): unknown => {
    if (typeof field === "bigint") return `${field}n`;
    if (typeof field === "function") return `[Function ${field.name || "anonymous"}]`;
    if (typeof field === "symbol") return field.toString();
    if (field instanceof Error) return errorToPlain(field);
    if (typeof field !== "object" || field === null) return field;
    if (visited.has(field)) return "[Circular]";
    visited.add(field);
    return field;
  };
  try {
    return JSON.stringify(value, show) ?? String(value);
  } catch {
    try {
      return String(value);
    } catch {
      return "[unserializable]";
    }
  }
}

/** The value as plain data, or undefined when it has no JSON form. */
export function jsonRoundTrip(value: unknown): unknown {
  try {
    return JSON.parse(safeStringify(value));
  } catch {
    return undefined;
  }
}
