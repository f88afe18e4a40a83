/**
 * Takes out the marks by which many models set words in **bold** and the like. Lists as "- one" may stay, and a single
 * star: "not *goed".
 */
export function withoutMarkup(text: string): string {
  return text
    .replace(/\*\*|^```\w*|^#{1,6} +|^> /gm, "")
    .replace(/^(\s*)\* +/gm, "$1- ")
    .replace(/(?<!\w)([*`])(?=[^\s),.;])([^*`\n]*[^*`\s])\1(?!\w)/g, "$2");
}
