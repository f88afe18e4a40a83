import { cssUrl } from "./markup.ts";

/** Edge lengths of icons, in px. */
export const ICON_SIZES = { md: 16, sm: 14, xs: 12, xxs: 10, xxxs: 8 } as const;

// Only the icons listed here get into the program: add a name to use another one of the set.
const files = import.meta.glob<string>(
  [
    "../../node_modules/lucide-static/icons/{a-large-small,arrow-left,arrow-up-down,audio-lines,book-open,bookmark,bookmark-check,bot,check,chevron-down,chevron-left,chevron-right,circle,circle-user-round,clock}.svg",
    "../../node_modules/lucide-static/icons/{cloud,cloud-off,compass,download,external-link,eye,eye-off,file-text,funnel,gauge,globe,graduation-cap,hard-drive,headphones,highlighter,key-round,languages,layout-grid,list}.svg",
    "../../node_modules/lucide-static/icons/{list-plus,loader,locate-fixed,lock,log-out,message-circle,minus,moon,more-vertical,pause,pen-line,pencil,play,plus,refresh-cw,scan-text,search}.svg",
    "../../node_modules/lucide-static/icons/{server,settings,share-2,sliders-horizontal,sparkles,square-pen,sticky-note,sun,text-select,trash-2,triangle-alert,upload,user,volume-2,wand-sparkles,x}.svg",
  ],
  { query: "?url", import: "default", eager: true },
);

const urls = new Map(Object.entries(files).map(([path, url]) => [path.replace(/^.*\/|\.svg$/g, ""), url]));

/** The image address of an icon of the icon set, for `iconUrl` props. */
export function iconUrlFor(name: string): string {
  const url = urls.get(name);
  if (url !== undefined) return url;
  // A missing picture is no reason to take the screen down; the message makes every test that sees it fail.
  console.error(`[icons] no icon named "${name}"`);
  return urls.get("circle") ?? "";
}

/** The same as a CSS image value, for `--icon`-style variables. */
export function iconCssUrl(name: string): string {
  return `${cssUrl(iconUrlFor(name))}`;
}
