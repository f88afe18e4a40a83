import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { testVoice } from "./testVoice.ts";

export interface ServedVoice {
  key: string;
  name: string;
  code: string;
  nativeLanguage: string;
  quality?: string;
  speakers?: number;
  /** The engine's name for the language that the voice reads in. */
  espeak?: string;
  hasNoSize?: boolean;
}

const VOICES: ServedVoice[] = [
  { key: "de_DE-anna-medium", name: "anna", code: "de_DE", nativeLanguage: "Deutsch", espeak: "de" },
  { key: "de_DE-emil-low", name: "emil", code: "de_DE", nativeLanguage: "Deutsch", quality: "low", espeak: "de" },
  { key: "en_US-ben-medium", name: "ben", code: "en_US", nativeLanguage: "English", hasNoSize: true },
  { key: "en_GB-choir-medium", name: "choir", code: "en_GB", nativeLanguage: "English", speakers: 9 },
  { key: "ja_JP-yuki-medium", name: "yuki", code: "ja_JP", nativeLanguage: "日本語", espeak: "ja" },
];

/** Damaged entries of the collection. The other voices must be found all the same. */
const BROKEN_ENTRIES = { nothing: null, "xx_XX-half-low": { key: "xx_XX-half-low", name: "half", files: {} } };

/** What happens to a file on its way: another status, only its first half, or bytes that are no voice. */
export type Trouble = number | "cut" | "damaged";

export interface VoiceServer {
  /** The environment variables with which the program finds its voices here. */
  env: Record<string, string>;
  /** The paths that were asked for, oldest first. */
  requests: string[];
  /** What happens to files, by the end of their paths, such as "tokens.txt" or "voices.json". */
  trouble: Map<string, Trouble>;
  close(): Promise<void>;
}

/** A voice collection with voices that beep. */
export async function startVoiceServer(voices = VOICES): Promise<VoiceServer> {
  const requests: string[] = [];
  const trouble: VoiceServer["trouble"] = new Map();

  const contentOf = (path: string): Buffer | string | undefined => {
    if (path === "/voices.json") {
      const entries = voices.map((voice) => [voice.key, entry(voice)]);
      return JSON.stringify({ ...BROKEN_ENTRIES, ...Object.fromEntries(entries) });
    }
    const voice = voices.find(({ key }) => path.includes(`/vits-piper-${key}/resolve/main/`));
    if (!voice) return undefined;
    const { model, tokens } = testVoice(voice.espeak);
    return { [`${voice.key}.onnx`]: model, "tokens.txt": tokens }[path.slice(path.lastIndexOf("/") + 1)];
  };

  const server = createServer(({ url = "" }, response) => {
    const path = decodeURIComponent(url);
    requests.push(path);
    const problem = [...trouble].find(([end]) => path.endsWith(end))?.[1];
    const content = Buffer.from(contentOf(path) ?? "");
    if (typeof problem === "number" || content.length === 0) {
      response.writeHead(typeof problem === "number" ? problem : 404).end();
      return;
    }
    response.writeHead(200, { "Content-Length": content.length });
    if (problem === "cut") response.write(content.subarray(0, content.length / 2), () => response.destroy());
    else response.end(problem === "damaged" ? content.fill("x", Math.floor(content.length / 2)) : content);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  return {
    env: { CORVANE_TTS_CATALOG_URL: `${origin}/voices.json`, CORVANE_TTS_VOICES_BASE: origin },
    requests,
    trouble,
    close() {
      const closed = new Promise<void>((resolve) => server.close(() => resolve()));
      server.closeAllConnections();
      return closed;
    },
  };
}

function entry({ key, name, code, nativeLanguage, quality = "medium", speakers = 1, espeak, hasNoSize }: ServedVoice) {
  const size = hasNoSize ? undefined : testVoice(espeak).model.length;
  return {
    key,
    name,
    language: { code, name_native: nativeLanguage },
    quality,
    num_speakers: speakers,
    files: { [`${code}/${key}.onnx.json`]: { size_bytes: 1 }, [`${code}/${key}.onnx`]: { size_bytes: size } },
  };
}
