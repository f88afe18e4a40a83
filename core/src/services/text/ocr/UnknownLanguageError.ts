/** A scan holds text, but this build has no recognizer that knows its language. */
export class UnknownLanguageError extends Error {
  override readonly name = "UnknownLanguageError";
}
