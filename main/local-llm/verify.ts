import type { LocalVerifyResult } from "#bridge/CorvaneBridge.ts";
import { proxyChat } from "./proxyChat.ts";

const GERMAN_SAMPLE = "Er stand lange am Fenster, ohne ein Wort zu sagen.";

/** The same sentence in each language. */
const SAMPLES: Record<string, string> = {
  de: GERMAN_SAMPLE,
  en: "He stood at the window for a long time without saying a word.",
  fr: "Il resta longtemps à la fenêtre sans dire un mot.",
  es: "Se quedó mucho tiempo en la ventana sin decir una palabra.",
  it: "Rimase a lungo alla finestra senza dire una parola.",
  zh: "他久久站在窗前，一言不发。",
  ja: "彼は一言も言わずに長い間窓辺に立っていた。",
  ko: "그는 한마디도 하지 않고 오랫동안 창가에 서 있었다.",
  ru: "Он долго стоял у окна, не говоря ни слова.",
  pt: "Ele ficou muito tempo à janela sem dizer uma palavra.",
};

const LANGUAGE_NAMES: Record<string, string> = {
  de: "German",
  en: "English",
  fr: "French",
  es: "Spanish",
  it: "Italian",
  zh: "Chinese",
  ja: "Japanese",
  ko: "Korean",
  ru: "Russian",
  pt: "Portuguese",
};
const languageName = (code: string) => LANGUAGE_NAMES[code] ?? code;

/** Has a model translate one sentence. Never fails: a failure is the result. */
export async function verify(
  baseUrl: string,
  model: string,
  sourceLang: string,
  targetLang: string,
): Promise<LocalVerifyResult> {
  const sourceText = SAMPLES[sourceLang] ?? GERMAN_SAMPLE;
  const startedAt = performance.now();
  const latencyMs = () => Math.round(performance.now() - startedAt);
  try {
    const prompt = `Translate this ${languageName(sourceLang)} sentence into ${languageName(targetLang)}. Reply with the translation only, no explanation.\n\n${sourceText}`;
    const system = "You are a translator. Reply with the translation only.";
    const translation = await chatOnce(baseUrl, model, system, prompt);
    return { ok: true, latencyMs: latencyMs(), sourceText, translation };
  } catch (error) {
    return { ok: false, latencyMs: latencyMs(), sourceText, translation: "", error: (error as Error).message };
  }
}

async function chatOnce(baseUrl: string, model: string, system: string, prompt: string): Promise<string> {
  const messages = [
    { role: "system", content: system },
    { role: "user", content: prompt },
  ];
  const { status, body } = await proxyChat(`${baseUrl}/v1/chat/completions`, {
    body: JSON.stringify({ model, temperature: 0.1, messages }),
  });
  if (status < 200 || status > 299) throw new Error(`HTTP ${status}`);
  // Some runtimes answer like this for a model that they don't have.
  if (!body.trim()) throw new Error("EMPTY_RESPONSE_BODY");
  const content: unknown = JSON.parse(body)?.choices?.[0]?.message?.content;
  if (typeof content !== "string" || !content.trim()) throw new Error("EMPTY_CONTENT");
  return content.trim();
}
