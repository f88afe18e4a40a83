import type { ParsedBook } from "./parsedBook.ts";

/** Nothing but pictures. */
export class NoTextFoundError extends Error {
  override readonly name = "NoTextFoundError";
  /** What was found all the same: details of the book, and maybe a few words. */
  readonly found?: ParsedBook;

  constructor(message = "no text found (no text layer, OCR found none)", found?: ParsedBook) {
    super(message);
    this.found = found;
  }
}

/** A small file that would unpack to a huge one. */
export class UnpackedTooLargeError extends Error {
  override readonly name = "UnpackedTooLargeError";
}

/** Nobody can read it without a key: a password, or the one of the shop that sold it. */
export class LockedFileError extends Error {
  override readonly name = "LockedFileError";
}

/** Nothing but white space. */
export class EmptyTextError extends Error {
  override readonly name = "EmptyTextError";
}

/** The errors by the names that their instances carry: those of the classes are lost in the built program. */
const ERRORS = { NoTextFoundError, UnpackedTooLargeError, LockedFileError, EmptyTextError };

/** An error as it leaves a worker: without its class, which the name tells again. */
export interface PostedError {
  name: string;
  message: string;
  found?: ParsedBook;
}

export function reviveImportError({ name, message, found }: PostedError): Error {
  if (found) return new NoTextFoundError(message, found);
  const ErrorClass = Object.hasOwn(ERRORS, name) ? ERRORS[name as keyof typeof ERRORS] : Error;
  return new ErrorClass(message);
}
