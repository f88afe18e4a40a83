/**
 * Lets only a single file or folder name through: ids come from outside, such as a downloaded voice catalog. Windows
 * ignores blanks and dots at the end of a name (".. " is ".."), and a colon leads to another drive or stream there.
 */
export function plainName(name: string): string {
  if (typeof name !== "string" || name === "" || /[/\\:\0]|[. ]$/.test(name)) {
    throw new Error(`not a plain file name: ${JSON.stringify(name)}`);
  }
  return name;
}
