/** Lets only a single file or folder name through: ids come from outside, such as a downloaded voice catalog. */
export function plainName(name: string): string {
  if (typeof name !== "string" || name === "" || name === "." || name === ".." || /[/\\\0]/.test(name)) {
    throw new Error(`not a plain file name: ${JSON.stringify(name)}`);
  }
  return name;
}
