import { platform } from "#core/base/registry/platform.ts";

/** How a model did in the capability test, as a whole. */
export type CapabilityVerdict = "ok" | "weak" | "empty" | "fail";

const VERDICTS_KEY = "corvane-capability-verdicts";

/** Undefined for a model that was never tested. */
export function capabilityVerdictOf(model: string): CapabilityVerdict | undefined {
  return readCapabilityVerdicts()[model];
}

export function saveCapabilityVerdict(model: string, verdict: CapabilityVerdict): void {
  platform.storage.set(VERDICTS_KEY, JSON.stringify({ ...readCapabilityVerdicts(), [model]: verdict }));
}

function readCapabilityVerdicts(): Partial<Record<string, CapabilityVerdict>> {
  try {
    return JSON.parse(platform.storage.get(VERDICTS_KEY) ?? "{}") ?? {};
  } catch {
    return {};
  }
}
