/**
 * Faces come in many files by character; text measured before its file is there would get other widths. Gives a function
 * that loads what further texts need. It tells whether they had any new characters, and fails when a file can't be had.
 */
export function fontLoader(fonts: FontFaceSet, font: string): (texts: readonly string[]) => Promise<boolean> {
  const known = new Set<string>();
  return async (texts) => {
    const before = known.size;
    for (const text of texts) for (const character of text) known.add(character);
    if (known.size === before) return false;
    await fonts.load(font, [...known].slice(before).join(""));
    return true;
  };
}
