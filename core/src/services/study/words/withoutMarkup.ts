/** Many models write for screens that draw **this** heavier. "- one" may stay, and a single star: "not *goed". */
export function withoutMarkup(text: string): string {
  return text
    .replace(/\*\*|^```\w*|^#{1,6} +|^> /gm, "")
    .replace(/^(\s*)\* +/gm, "$1- ")
    .replace(/(?<!\w)([*`])(?=[^\s),.;])([^*`\n]*[^*`\s])\1(?!\w)/g, "$2");
}
