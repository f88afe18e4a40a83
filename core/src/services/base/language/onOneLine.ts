/** The text with single blanks only: how passages are compared, whose lines break elsewhere. */
export function onOneLine(text: string): string {
  return text.replace(/\s+/g, " ").trim();
}
