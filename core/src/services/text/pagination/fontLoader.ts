/** The text's own. */
const WEIGHT = 400;

/** The files of a family, and for each code point which of them has it, counted from 1. */
interface Family {
  files: FontFace[];
  fileOf: Uint8Array;
}

/** The font families that were read, which takes some milliseconds each. A page or a worker has one list of faces. */
const families = new Map<string, Family>();

/**
 * Faces come in many files by character; text measured before its file is there would get other widths. Gives a function
 * that loads the files in which further texts are drawn: for each character that of the first family that has it. It
 * tells whether they had any new characters, and fails when a file can't be had.
 */
export function fontLoader(fonts: FontFaceSet, fontStack: string): (texts: readonly string[]) => Promise<boolean> {
  const names = [...new Set(Array.from(fonts, familyName))]
    .filter((name) => fontStack.includes(name))
    .sort((a, b) => fontStack.indexOf(a) - fontStack.indexOf(b));
  const findFile = (codePoint: number) => {
    for (const name of names) {
      const family = families.get(name) ?? readFamily(fonts, name);
      const file = family.files[(family.fileOf[codePoint] as number) - 1];
      if (file) return file;
    }
  };
  /** Whether each code point was looked for already. */
  const isKnown = new Uint8Array(0x110000);
  return async (texts) => {
    const files = new Set<FontFace | undefined>();
    for (const text of texts) {
      for (let at = 0, codePoint = 0; at < text.length; at += codePoint > 0xffff ? 2 : 1) {
        codePoint = text.codePointAt(at) as number;
        if (isKnown[codePoint]) continue;
        isKnown[codePoint] = 1;
        files.add(findFile(codePoint));
      }
    }
    await Promise.all(Array.from(files, (file) => file?.load()));
    return files.size > 0;
  };
}

function readFamily(fonts: FontFaceSet, name: string): Family {
  const files = [...fonts].filter((face) => familyName(face) === name && face.style === "normal" && hasWeight(face));
  const fileOf = new Uint8Array(0x110000);
  // Of files that have the same character, a browser takes the last.
  for (const [at, { unicodeRange }] of files.entries()) {
    for (const [, first = "", last = first] of unicodeRange.matchAll(/U\+([\dA-F]+)(?:-([\dA-F]+))?/gi)) {
      fileOf.fill(at + 1, Number.parseInt(first, 16), Number.parseInt(last, 16) + 1);
    }
  }
  const family = { files, fileOf };
  families.set(name, family);
  return family;
}

const familyName = ({ family }: FontFace) => family.replace(/^["']|["']$/g, "");

function hasWeight({ weight }: FontFace): boolean {
  const [lightest = WEIGHT, heaviest = lightest] = (weight.match(/\d+/g) ?? []).map(Number);
  return lightest <= WEIGHT && WEIGHT <= heaviest;
}
