export type Gender = "masculine" | "feminine" | "neuter" | "unknown";

/** What dictionaries and models give as the gender of a noun. */
const ARTICLE_GENDERS: Readonly<Record<string, Gender>> = {
  der: "masculine",
  die: "feminine",
  das: "neuter",
  le: "masculine",
  la: "feminine",
  "l'": "masculine",
  el: "masculine",
  il: "masculine",
  lo: "masculine",
  m: "masculine",
  f: "feminine",
  n: "neuter",
};

export function genderOfArticle(article: string): Gender {
  return ARTICLE_GENDERS[plain(article)] ?? "unknown";
}

/** "das Haus" with its article "das" is "Haus", and "l'eau" with "l'" is "eau". */
export function stripLeadingArticle(base: string, article: string | null | undefined): string {
  if (!article?.trim()) return base;
  const prefix = plain(article).endsWith("'") ? plain(article) : `${plain(article)} `;
  let noun = base.trim();
  while (plain(noun).startsWith(prefix)) noun = noun.slice(prefix.length).trim();
  return noun || base;
}

function plain(text: string): string {
  return text.trim().toLowerCase().replaceAll("’", "'");
}
