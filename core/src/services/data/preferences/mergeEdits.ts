/** The record with the edited fields of the other one, which counts whole where that isn't known. */
export function mergeEdits<Prefs extends object>(current: Prefs, changed: Prefs, edited?: string[]): Prefs {
  if (!edited) return changed;
  return { ...current, ...Object.fromEntries(Object.entries(changed).filter(([field]) => edited.includes(field))) };
}
