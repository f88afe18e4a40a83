import { withoutSecrets } from "#core/base/logging/withoutSecrets.ts";
import { formatArg } from "./formatArg.ts";

/** One line of the log file, line feed included. */
export function formatLine(level: string, args: readonly unknown[], now = new Date()): string {
  const text = args.map(formatArg).join(" ");
  return `[${now.toISOString()}][${level.toUpperCase()}] ${withoutSecrets(text)}\n`;
}
