import type { Dialog } from "electron";
import { browserProgram, isHeadless } from "./app.ts";
import { showUntilClosed } from "./browser/launchBrowser.ts";

/** Shows messages. Can be used before the program is ready, and waits until the reader has closed the message. */
export const dialog: Pick<Dialog, "showErrorBox"> = {
  showErrorBox(title, content) {
    console.error(`${title}\n${content}`);
    if (!isHeadless()) showUntilClosed(browserProgram(), messagePage(title, content));
  },
};

function messagePage(title: string, content: string): string {
  const [heading, text] = [title, content].map((words) => words.replaceAll("&", "&amp;").replaceAll("<", "&lt;"));
  return `<!doctype html><meta name="color-scheme" content="light dark"><title>${heading}</title>
<body style="font: 16px/1.5 system-ui; margin: 32px; overflow-wrap: anywhere"><h1 style="font-size: 20px">${heading}</h1>${text}`;
}
