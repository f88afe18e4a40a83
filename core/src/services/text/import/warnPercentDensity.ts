import { clientLogger } from "#core/base/logging/clientLogger.ts";

const PERCENT_SCAN_MIN_CHARS = 500;

/** Many percent signs speak for a text that was escaped for an address and never unescaped. */
export function warnPercentDensity(ext: string, text: string): void {
  if (text.length < PERCENT_SCAN_MIN_CHARS) return;
  const per10k = (count: number) => Math.round((count / text.length) * 100_000) / 10;
  const escapes = text.match(/%[0-9a-f]{2}/gi)?.length ?? 0;
  const escapeSeqPer10k = per10k(escapes);
  const barePercentPer10k = per10k((text.match(/%/g)?.length ?? 0) - escapes);
  if (escapeSeqPer10k < 5 && barePercentPer10k < 30) return;
  clientLogger.report.warn("[parseFile] unexpected density of percent signs in extracted text", {
    ext,
    chars: text.length,
    escapeSeqPer10k,
    barePercentPer10k,
    sample: text.slice(0, 120),
  });
}
