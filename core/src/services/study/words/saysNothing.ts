/** Words of our own prompts, which small models give back in place of an answer, also in the reader's language. */
const INSTRUCTION = whole(String.raw`
  the word itself|lemma or dictionary form|plural form, or null|tense \d|the sentence verbatim
  (one of )?noun/verb/.*|translation into \S+ of that.*|brief explanation of its grammar.*
  (concise|natural) translation\b.*|short explanation in simple.*|the same in simple \S+ words
  (knappe|kurze|prägnante|präzise) Übersetzung\b.*|traduction (concise|brève|courte)\b.*
  traducción (concisa|breve)\b.*|traduzione (concisa|breve)\b.*|tradução (concisa|breve)\b.*
  (beknopte|korte) vertaling\b.*|краткий перевод.*
  (简洁|简明|简短|簡潔|簡明|簡短)的?\S*(翻译|翻譯).*|簡潔な(翻訳|訳).*|간결한 번역.*
`);

/** What stands where there is nothing to say: "-", "<meaning>", "N/A", "no translation available". */
const NOTHING = whole(String.raw`
  [^\p{L}\p{N}]*|<[^<>]*>|\{[^{}]*\}|\[[^[\]]*\]|n\W{0,2}a\W?|k\W{0,2}a\W?|keine Angabe|as an AI\b.*
  (no|keine|aucune|sin|nessuna|sem|geen) (\S+ )?(translation|Übersetzung|traduction|traducción|traduzione|tradução|vertaling)( \S+)?
  (translation|Übersetzung|traduction|traducción|traduzione|tradução|vertaling) (not|nicht|non|no|não|niet) \S+
  (the|this) (\S+ )?word .*(exist|recogni|found|valid|known).*|.*not an? (\S+ )*word( in \S+)?
  (das|dieses) Wort .*(existiert|bekannt|gibt es).*|.*kein (\S+ )?Wort|(le|ce) mot .*n'(existe|est) pas.*
  无翻译|無翻譯|不适用|不適用|該当なし|해당 없음|нет перевода
`);

/** The same, but some words mean it: "unbekannt" is "unknown", and "keine" is "none". */
const NOTHING_OR_MEANT = whole(`
  unknown|undefined|none|null|not (found|known|available|applicable)
  unbekannt|nicht (gefunden|verfügbar|bekannt)|inconnue?|non (disponible|trouvée?)
  desconocid[oa]|no (disponible|encontrad[oa])|sconosciut[oa]|non (disponibile|trovat[oa])
  desconhecid[oa]|não (disponível|encontrad[oa])|onbekend|niet (gevonden|beschikbaar)
  未知|不明|无|無|なし|없음|알 수 없음|неизвестно|нет
`);
/** Most words that mean it are no nouns; these are: "der Unbekannte", "l'inconnu", "a stranger". */
const UNKNOWN_ONE =
  /kannt|connu|cono[cs]|conhec|ignot|inc[oó]g|bekend|known|fremd|strang|foreign|anonym|^nu(?:ll?|lle|lo|lla)$/i;

/** A model that speaks of itself … */
const OF_ITSELF = within(`
  I('m| am) (sorry|afraid|unable|not|an)|I (can't|can ?not|couldn't|could not|don't|do not|apologi[sz]e)|as an AI|please (provide|specify|clarify)
  ich (kann|konnte|weiß|habe|bin|kenne|finde)|kann ich|tut mir leid|je (ne|suis)|je n'|désolée?
  no (puedo|encuentro|conozco|tengo)|lo siento|non (posso|riesco|conosco|trovo)|mi dispiace
  não (posso|consigo|conheço|encontrei)|desculpe|lamento|ik (kan|ken|weet|heb)|het spijt me
  извините|к сожалению|я не
  抱歉|对不起|對不起|我(无法|無法|不能|不)|申し訳|できません|かねます|죄송|없습니다
`);
/** … and of what it was asked. */
const OF_ITS_TASK = within(`
  translat|help|assist|provid|answer|request|word|context|definition|(do|with) that
  übersetz|helfen|Wort|Kontext|Anfrage|beantwort|tradu|aider|mot|contexte|demande|répon
  ayud|palabra|contexto|solicitud|respond|aiut|parola|contesto|richiesta|rispond
  ajud|palavra|pedido|vertal|woord|verzoek|beantwoord|перев|помо|слов|ответ|запрос
  翻译|翻譯|帮|幫|词|詞|回答|提供|請求|请求|翻訳|手伝|単語|答え|번역|도움|도와|단어|답변
`);

/** Whether the text repeats what the prompt says that it should be. */
export function isInstruction(text: string): boolean {
  return INSTRUCTION.test(text);
}

/** Whether the text explains nothing of the word. `category` is the word's part of speech. */
export function saysNothing(text: string, word = "", category = "other"): boolean {
  const plain = text.replaceAll("’", "'");
  // "I'm sorry" alone may be a meaning; a refusal goes on.
  if (NOTHING.test(plain) || (OF_ITSELF.test(plain) && OF_ITS_TASK.test(plain))) return true;
  const mayMeanIt = !["noun", "verb", "other"].includes(category) || UNKNOWN_ONE.test(word);
  return !mayMeanIt && NOTHING_OR_MEANT.test(plain);
}

function whole(patterns: string): RegExp {
  return new RegExp(`^(?:${patterns.trim().replace(/\n\s*/g, "|")})[.!]*$`, "isu");
}

/** Finds beginnings of words. Chinese, Japanese and Korean put no blanks between them. */
function within(patterns: string): RegExp {
  const alternatives = patterns.trim().replace(/\n\s*/g, "|");
  return new RegExp(String.raw`(?<![\p{Script=Latin}\p{Script=Cyrillic}])(?:${alternatives})`, "iu");
}
