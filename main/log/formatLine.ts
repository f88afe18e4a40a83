import { formatArg } from "./formatArg.ts";

/** One line of the log file, line feed included. */
export function formatLine(level: string, args: readonly unknown[], now = new Date()): string {
  const text = args.map(formatArg).join(" ");
  return `[${now.toISOString()}][${level.toUpperCase()}] ${withoutSecrets(text)}\n`;
}

const SECRET_FIELDS =
  /([?&#])(?:(?:secret|userId|state|(?:access_|session_?)?token|(?:api[-_]?)?key|password|code)=[^&#\s"'<>\\]*&?)+/gi;

/** Drops the fields of an address that would let a reader of the log act as someone else, here or at a provider. */
function withoutSecrets(text: string): string {
  return text.replace(SECRET_FIELDS, (fields, lead: string) => (fields.endsWith("&") ? lead : ""));
}
