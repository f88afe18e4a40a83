/** What a text field has to save: its trimmed text when that is new, else null. */
export function changedText(next: string, current: string): string | null {
  const text = next.trim();
  return text !== "" && text !== current ? text : null;
}
