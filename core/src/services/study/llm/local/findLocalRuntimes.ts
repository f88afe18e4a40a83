import { type LocalRuntime, scanLocalRuntimes } from "./localLlm.ts";
import { parseLocalModelKey } from "./localModels.ts";

/**
 * All runtimes at the default ports. The one of the model in use stands before them, as it may have a typed address.
 */
export async function findLocalRuntimes(currentModelKey: string): Promise<LocalRuntime[]> {
  const { baseUrl } = parseLocalModelKey(currentModelKey);
  const [known, current] = await Promise.all([scanLocalRuntimes(), baseUrl ? scanLocalRuntimes(baseUrl) : []]);
  const isKnown = (runtime: LocalRuntime) => known.some((other) => other.baseUrl === runtime.baseUrl);
  return [...current.filter((runtime) => !isKnown(runtime)), ...known];
}
