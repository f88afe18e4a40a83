/** A runtime to look for. */
export interface ProbeTarget {
  baseUrl: string;
  /** What it is called unless it says otherwise itself. */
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

/** Not "localhost", which is the IPv6 loopback on some systems, where not every runtime listens. */
const HOST = "127.0.0.1";

/** Addresses that the user gave take the place of the default ports. */
export function probeTargets(userAddress = ""): ProbeTarget[] {
  const given = userAddress.trim() || process.env.CORVANE_LOCAL_LLM_URL || "";
  if (!given) return KNOWN_PORTS.map(([port, runtime]) => ({ baseUrl: `http://${HOST}:${port}`, runtime }));
  return given
    .split(",")
    .map((piece) => piece.trim())
    .filter(Boolean)
    .map(namedTarget);
}

/** "http://127.0.0.1:5555", or with a name for a port that is nobody's: "Ollama=http://127.0.0.1:5555". */
function namedTarget(piece: string): ProbeTarget {
  const equals = piece.indexOf("=");
  const [name, address] = equals < 0 ? ["", piece] : [piece.slice(0, equals).trim(), piece.slice(equals + 1).trim()];
  const url = /^[a-z]+:\/\//i.test(address) ? address : `http://${address}`;
  // Other programs ask for more of the address than is common to all runtimes.
  const baseUrl = url.replace(/(\/v1(\/models|\/chat\/completions)?)?\/*$/, "");
  return { baseUrl, runtime: name || labelFor(baseUrl) };
}

function labelFor(baseUrl: string): string {
  const port = Number(URL.parse(baseUrl)?.port);
  return KNOWN_PORTS.find(([known]) => known === port)?.[1] ?? baseUrl.replace(/^https?:\/\//, "");
}
