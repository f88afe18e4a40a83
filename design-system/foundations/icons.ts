import { cssUrl } from "./markup.ts";

/** Edge lengths of icons, in px. */
export const ICON_SIZES = { md: 16, sm: 14, xs: 12, xxs: 10, xxxs: 8 } as const;
/** The edge length that the icon set draws them with. */
const DRAWING_SIZE = 24;

// Only the icons listed here get into the program: add a name to use another one of the set.
const files = import.meta.glob<string>(
  [
    "../../node_modules/lucide-static/icons/{a-large-small,arrow-left,arrow-up-down,audio-lines,book-open,bookmark,bookmark-check,bot,check,chevron-down,chevron-left,chevron-right,circle,circle-user-round,clock}.svg",
    "../../node_modules/lucide-static/icons/{cloud,cloud-off,compass,download,external-link,eye,eye-off,file-text,funnel,gauge,globe,graduation-cap,hard-drive,headphones,highlighter,key-round,languages,layout-grid,list}.svg",
    "../../node_modules/lucide-static/icons/{list-plus,loader,locate-fixed,lock,log-out,message-circle,minus,moon,more-vertical,pause,pen-line,pencil,play,plus,refresh-cw,scan-text,search}.svg",
    "../../node_modules/lucide-static/icons/{server,settings,share-2,sliders-horizontal,sparkles,square-pen,sticky-note,sun,text-select,trash-2,triangle-alert,undo-2,upload,user,volume-2,wand-sparkles,x}.svg",
  ],
  { query: "?raw", import: "default", eager: true },
);

const drawings = new Map(Object.entries(files).map(([path, svg]) => [path.replace(/^.*\/|\.svg$/g, ""), svg]));

/** The address of an icon of the icon set, for `iconUrl` props. It is drawn wherever it masks a box as wide as high. */
export function iconUrlFor(name: string): string {
  if (drawings.has(name)) return maskOf(name);
  // A missing picture is no reason to take the screen down; the message makes every test that sees it fail.
  console.error(`[icons] no icon named "${name}"`);
  return maskOf("circle");
}

/** The same as a CSS value, for `--icon`-style variables. */
export function iconCssUrl(name: string): string {
  return `${cssUrl(iconUrlFor(name))}`;
}

const masks = new Map<string, string>();
let sheet: SVGSVGElement | undefined;

/**
 * Puts an icon into the document as a mask when it is first asked for. As a picture it would be a document of its own,
 * which takes 2 ms and 200 KB for each icon.
 */
function maskOf(name: string): string {
  const known = masks.get(name);
  if (known) return known;
  sheet ??= addSheet();
  const id = `icon-${name}`;
  sheet.insertAdjacentHTML(
    "beforeend",
    `<mask id="${id}" mask-type="alpha" maskContentUnits="objectBoundingBox">
      <g transform="scale(${1 / DRAWING_SIZE})">${drawings.get(name)}</g>
    </mask>`,
  );
  masks.set(name, `#${id}`);
  return `#${id}`;
}

function addSheet(): SVGSVGElement {
  const added = document.createElementNS("http://www.w3.org/2000/svg", "svg");
  added.setAttribute("aria-hidden", "true");
  added.style.cssText = "position: absolute; width: 0; height: 0; color: #000";
  document.body.append(added);
  return added;
}
