/** A runtime to look for. */
export interface ProbeTarget {
  baseUrl: string;
  /** The name that is shown unless the runtime gives another one. */
  runtime: string;
}

/** Where the runtimes listen by default. */
const KNOWN_PORTS = [
  [11434, "Ollama"],
  [1234, "LM Studio"],
  [8080, "llama.cpp"],
  [1337, "Jan"],
  [4891, "GPT4All"],
  [5001, "KoboldCpp"],
  [8000, "vLLM"],
] as const;

/**
 * The host on which runtimes listen. "localhost" would be the IPv6 loopback on some systems, which not every runtime
 * uses.
 */
const HOST = "127.0.0.1";

/** The addresses to look at: those that the user gave, or else the default ports. */
export function probeTargets(userAddress = ""): ProbeTarget[] {
  const given = userAddress.trim() || process.env.CORVANE_LOCAL_LLM_URL || "";
  if (!given) return KNOWN_PORTS.map(([port, runtime]) => ({ baseUrl: `http://${HOST}:${port}`, runtime }));
  return given
    .split(",")
    .map((piece) => piece.trim())
    .filter(Boolean)
    .map(namedTarget);
}

/** Reads an address like "http://127.0.0.1:5555". A name can stand before it: "Ollama=http://127.0.0.1:5555". */
function namedTarget(piece: string): ProbeTarget {
  const equals = piece.indexOf("=");
  const [name, address] = equals < 0 ? ["", piece] : [piece.slice(0, equals).trim(), piece.slice(equals + 1).trim()];
  const url = /^[a-z]+:\/\//i.test(address) ? address : `http://${address}`;
  // Users may type the longer address that other programs ask for.
  const baseUrl = url.replace(/(\/v1(\/models|\/chat\/completions)?)?\/*$/, "");
  return { baseUrl, runtime: name || labelFor(baseUrl) };
}

function labelFor(baseUrl: string): string {
  const port = Number(URL.parse(baseUrl)?.port);
  return KNOWN_PORTS.find(([known]) => known === port)?.[1] ?? baseUrl.replace(/^https?:\/\//, "");
}
