/** What a voice says when it is tried out: one sentence per language, spoken whatever language the UI is in. */
export const previewSamples = {
  en: "Corvane lets you read books in any language.",
  zh: "用 Corvane，你可以读任何语言的书。",
  "zh-HK": "用 Corvane，你可以讀任何語言的書。",
  ja: "Corvane なら、どんな言語の本でも読めます。",
  ko: "Corvane와 함께라면 어떤 언어의 책이든 읽을 수 있습니다.",
  de: "Mit Corvane liest du Bücher in jeder Sprache.",
  fr: "Avec Corvane, vous lisez des livres dans toutes les langues.",
  es: "Con Corvane puedes leer libros en cualquier idioma.",
  pt: "Com o Corvane, você lê livros em qualquer idioma.",
  nl: "Met Corvane lees je boeken in elke taal.",
  it: "Con Corvane puoi leggere libri in qualsiasi lingua.",
  ru: "С Corvane можно читать книги на любом языке.",
};
