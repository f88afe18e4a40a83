import type { LocalModel, LocalRuntime } from "#bridge/CorvaneBridge.ts";
import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import { rememberOllama } from "./ollama.ts";
import { requestRuntime } from "./requestRuntime.ts";
import { type ProbeTarget, probeTargets } from "./targets.ts";

/** How long a runtime may take to answer. Only one that is still loading its weights needs so long. */
const PROBE_TIMEOUT_MS = 5000;
/**
 * The largest number of models that are looked at, since each one is asked about. Longer lists are those of a whole
 * hub.
 */
const MAX_MODELS = 200;

/** Looks for runtimes and gives an entry for each target, also for silent ones. Never fails. */
export async function discoverLocalRuntimes(userAddress?: string): Promise<LocalRuntime[]> {
  const runtimes = await Promise.all(probeTargets(userAddress).map(probeOne));
  for (const { runtime, baseUrl } of runtimes) if (runtime === "Ollama") rememberOllama(baseUrl);
  return runtimes;
}

/** Asks one target. Other programs answer on these ports as well: only one with a list of models is a runtime. */
async function probeOne({ baseUrl, runtime }: ProbeTarget): Promise<LocalRuntime> {
  const found = { baseUrl, runtime, timeoutMs: PROBE_TIMEOUT_MS };
  const startedAt = performance.now();
  const list = await probeModels(baseUrl);
  const latencyMs = Math.round(performance.now() - startedAt);
  if (list === "silent") return { ...found, state: "unreachable", models: [] };
  const ids = parseModelIds(list);
  if (ids.length === 0) return { ...found, state: "notfound", models: [] };

  const sizes = await fetchSizes(baseUrl);
  const models = await Promise.all(
    ids.map(async (id): Promise<LocalModel> => {
      const [sizeBytes, thinking] = [sizes.get(id), await fetchThinking(baseUrl, id)];
      return {
        id,
        ...(sizeBytes !== undefined && { sizeBytes }),
        ...(thinking !== undefined && { thinking }),
        chat: !/embed|rerank/i.test(id),
      };
    }),
  );
  return { ...found, runtime: (await identify(baseUrl)) ?? runtime, state: "running", latencyMs, models };
}

/**
 * Asks for the list of models. "silent" means that something listens but doesn't answer, which the user has to mend in
 * another way than a missing runtime.
 */
async function probeModels(baseUrl: string): Promise<unknown> {
  try {
    const { status, body } = await requestRuntime(`${baseUrl}/v1/models`, { method: "GET" }, PROBE_TIMEOUT_MS);
    return status === 200 ? JSON.parse(body) : undefined;
  } catch (error) {
    return (error as Error).name === "TimeoutError" ? "silent" : undefined;
  }
}

function parseModelIds(list: unknown): string[] {
  const { object, data } = fieldsOf(list);
  if (object !== "list" || !Array.isArray(data)) return [];
  return data
    .map((model) => fieldsOf(model).id)
    .filter((id) => typeof id === "string")
    .slice(0, MAX_MODELS);
}

async function fetchSizes(baseUrl: string): Promise<Map<string, number>> {
  const { models } = await getJson(`${baseUrl}/api/tags`);
  const sizes = new Map<string, number>();
  for (const model of Array.isArray(models) ? models : []) {
    const { name, size } = fieldsOf(model);
    if (typeof name === "string" && typeof size === "number") sizes.set(name, size);
  }
  return sizes;
}

/** Whether a model can think; undefined when the runtime doesn't tell. */
async function fetchThinking(baseUrl: string, id: string): Promise<boolean | undefined> {
  const { capabilities } = await getJson(`${baseUrl}/api/show`, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify({ name: id, model: id }),
  });
  if (!Array.isArray(capabilities)) return undefined;
  return capabilities.some((capability) => String(capability).toLowerCase() === "thinking");
}

/** Recognises Ollama, which is often moved to another port, by its own answer. */
async function identify(baseUrl: string): Promise<string | undefined> {
  const { version } = await getJson(`${baseUrl}/api/version`);
  return typeof version === "string" ? "Ollama" : undefined;
}

/** Asks for something that isn't essential: after any failure the answer is empty. */
async function getJson(
  url: string,
  init: Parameters<typeof requestRuntime>[1] = { method: "GET" },
): Promise<Record<string, unknown>> {
  try {
    const { status, body } = await requestRuntime(url, init, PROBE_TIMEOUT_MS);
    return status === 200 ? fieldsOf(JSON.parse(body)) : {};
  } catch {
    return {};
  }
}
