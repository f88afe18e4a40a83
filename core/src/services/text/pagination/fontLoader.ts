/**
 * Faces come in many files by character; text measured before its file is there would get other widths. Gives a function
 * that loads what further texts need. It tells whether they had any new characters, and fails when a file can't be had.
 */
export function fontLoader(fonts: FontFaceSet, font: string): (texts: readonly string[]) => Promise<boolean> {
  /** By code point. */
  const isKnown = new Uint8Array(0x110000);
  return async (texts) => {
    let unknown = "";
    for (const text of texts) {
      for (let at = 0, codePoint = 0; at < text.length; at += codePoint > 0xffff ? 2 : 1) {
        codePoint = text.codePointAt(at) as number;
        if (isKnown[codePoint]) continue;
        isKnown[codePoint] = 1;
        unknown += String.fromCodePoint(codePoint);
      }
    }
    if (unknown === "") return false;
    await fonts.load(font, unknown);
    return true;
  };
}
