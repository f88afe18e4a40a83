/*
 * Tries a model out on one fixed sentence and reports the translation or the reason why there is
 * none, with the time it took. verify() chooses the sentence and writes the prompt; chatOnce()
 * sends it through proxyChat() and throws on a bad status or an empty answer. verify() catches
 * that and makes the message the error of its result.
 */
import type { LocalVerifyResult } from "#bridge/CorvaneBridge.ts";
import { answerText } from "#core/study/llm/call/answerText.ts";
import { refusesSystemText } from "#core/study/llm/call/refusesSystemText.ts";
import { promptLanguage } from "#core/study/llm/prompts/languageNames.ts";
import { proxyChat } from "./proxyChat.ts";

/** The sentence that a model has to translate, in each language. */
const SAMPLES = {
  de: "Er stand lange am Fenster, ohne ein Wort zu sagen.",
  en: "He stood at the window for a long time without saying a word.",
  fr: "Il resta longtemps à la fenêtre sans dire un mot.",
  es: "Se quedó mucho tiempo en la ventana sin decir una palabra.",
  it: "Rimase a lungo alla finestra senza dire una parola.",
  zh: "他久久站在窗前，一言不发。",
  ja: "彼は一言も言わずに長い間窓辺に立っていた。",
  ko: "그는 한마디도 하지 않고 오랫동안 창가에 서 있었다.",
  ru: "Он долго стоял у окна, не говоря ни слова.",
  pt: "Ele ficou muito tempo à janela sem dizer uma palavra.",
  nl: "Hij stond lang bij het raam zonder een woord te zeggen.",
};

/** Has a model translate one sentence. Never fails: a failure is the result. */
export async function verify(
  baseUrl: string,
  model: string,
  sourceLang: string,
  targetLang: string,
): Promise<LocalVerifyResult> {
  // The source language is preferred, then German, as long as there is a sample and it isn't the
  // target. From "ar" to "en" this gives "de"; from "de" to "de" nothing is left, and "en" steps
  // in.
  const [language = "en"] = [sourceLang, "de"].filter(isSampled).filter((known) => known !== targetLang);
  const sourceText = SAMPLES[language];
  const startedAt = performance.now();
  const latencyMs = () => Math.round(performance.now() - startedAt);
  try {
    const prompt = `Translate this ${promptLanguage(language)} sentence into ${promptLanguage(targetLang)}. Reply with the translation only, no explanation.\n\n${sourceText}`;
    const system = "You are a translator. Reply with the translation only.";
    const translation = await chatOnce(baseUrl, model, system, prompt);
    return { ok: true, latencyMs: latencyMs(), sourceText, translation };
  } catch (error) {
    return { ok: false, latencyMs: latencyMs(), sourceText, translation: "", error: (error as Error).message };
  }
}

/**
 * Narrows the type, too, so that what passes the filter can be used as a key of SAMPLES.
 */
function isSampled(language: string): language is keyof typeof SAMPLES {
  return language in SAMPLES;
}

async function chatOnce(baseUrl: string, model: string, system: string, prompt: string): Promise<string> {
  const question = { role: "user", content: prompt };
  const ask = (...messages: object[]) =>
    proxyChat(`${baseUrl}/v1/chat/completions`, { body: JSON.stringify({ model, temperature: 0.1, messages }) });
  const first = await ask({ role: "system", content: system }, question);
  // The question holds the whole task by itself, so it can go alone when the system text is
  // refused. Any other bad status is kept and thrown below.
  const { status, body } = first.status > 299 && refusesSystemText(first.body) ? await ask(question) : first;
  if (status < 200 || status > 299) throw new Error(`HTTP ${status}`);
  // Some runtimes answer with an empty text when they don't have the model.
  if (!body.trim()) throw new Error("EMPTY_RESPONSE_BODY");
  // A body that isn't blank can still carry no text, which gets an error code of its own.
  const content = answerText("openai", body);
  if (!content) throw new Error("EMPTY_CONTENT");
  return content;
}
