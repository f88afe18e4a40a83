const FACES = [
  '400 14px "Garamond UI"',
  '600 14px "Garamond UI"',
  '500 14px "Cormorant Garamond"',
  '600 20px "Cormorant Garamond"',
];
const LONGEST_WAIT_MS = 400;

/**
 * Loads the faces that the first screen is set in, so that it is drawn once and nothing moves afterwards. The sample is
 * a text in the UI's language: only the files that hold its letters are loaded. Never fails, and never waits long.
 */
export async function loadFonts(sample = "Corvane"): Promise<void> {
  const faces = Promise.allSettled(FACES.map((face) => document.fonts.load(face, sample)));
  await Promise.race([faces, new Promise((resolve) => setTimeout(resolve, LONGEST_WAIT_MS))]);
}
