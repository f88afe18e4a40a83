/** "der der Kopf" is "der Kopf": models add the article to a form that has it. */
export function dedupeLeadingArticle(base: string): string {
  return base.replace(/^(der|die|das|eine?)\s+\1(?=\s)/i, "$1");
}
