/**
 * Cuts a text into its statements. It knows nothing of quoting: a `;` or `--` inside a literal or a block comment
 * is cut like any other, so texts for `exec` hold neither there.
 */
export function splitDdl(sql: string): string[] {
  return sql
    .split("\n")
    .map((line) => line.replace(/--.*$/, ""))
    .join("\n")
    .split(";")
    .map((piece) => piece.trim())
    .filter((piece) => piece !== "");
}
