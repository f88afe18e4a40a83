/*
 * Turns the short name of an icon into the address of its SVG file, either plain or wrapped as a
 * CSS value. The glob is resolved when the program is built and is eager, so the addresses are
 * there as soon as the module has loaded and a lookup needs no waiting. They are gathered once
 * into a map by name, which both exported functions end up reading. A name that isn't in the map
 * is reported on the console and answered with the circle, so callers get a string in any case.
 */
import { cssUrl } from "./markup.ts";

/** Edge lengths of icons, in px. */
export const ICON_SIZES = { md: 16, sm: 14, xs: 12, xxs: 10, xxxs: 8 } as const;

// Only the icons listed here get into the program: add a name to use another one of the set.
const files = import.meta.glob<string>(
  [
    "../node_modules/lucide-static/icons/{a-large-small,align-left,archive,arrow-down,arrow-left,arrow-right,arrow-up,arrow-up-down,audio-lines,badge-check,ban,bold,book,book-a,book-check,book-marked,book-open,book-open-check,book-open-text,book-plus,book-text,book-type,book-up,bookmark,bookmark-check,bookmark-minus,bookmark-plus,bookmark-x,bot,box,brain,brush,calendar,calendar-days,case-sensitive}.svg",
    "../node_modules/lucide-static/icons/{chart-column,check,check-check,chevron-down,chevron-left,chevron-right,chevron-up,chevrons-left,chevrons-right,chevrons-up-down,circle,circle-alert,circle-check,circle-dot,circle-help,circle-pause,circle-play,circle-plus,circle-user,circle-user-round,circle-x,clipboard,clock,cloud,cloud-download,cloud-off,cloud-upload,copy,corner-down-left,corner-down-right,cpu,credit-card,crown,download,ellipsis,ellipsis-vertical,eraser,expand,external-link,eye,eye-off}.svg",
    "../node_modules/lucide-static/icons/{feather,file,file-down,file-plus,file-text,file-up,filter,flag,flame,folder,folder-open,funnel,gauge,gift,globe,graduation-cap,grid-2x2,grip,grip-horizontal,grip-vertical,hand,hard-drive,hard-drive-download,hash,headphones,heading,heart,highlighter,history,hourglass,house,image,image-plus,inbox,indent-decrease,indent-increase,info,italic,key,key-round,keyboard,languages,laptop,layers,layout-grid,layout-list,library,library-big,lightbulb,link,link-2,list,list-checks,list-filter,list-ordered,list-plus,list-tree,loader,loader-circle,lock,lock-open,log-in,log-out}.svg",
    "../node_modules/lucide-static/icons/{mail,map-pin,maximize,maximize-2,menu,message-circle,message-square,message-square-text,messages-square,mic,mic-vocal,minimize,minimize-2,minus,monitor,moon,moon-star,more-horizontal,more-vertical,mouse-pointer-2,move,music,notebook,notebook-pen,notebook-text,palette,panel-left,panel-left-close,panel-left-open,panel-right,panel-right-close,panel-right-open,paperclip,pause,pen,pen-line,pen-tool,pencil,pencil-line,pilcrow,pin,play,plug,plus,power,printer,puzzle,quote,redo,redo-2,refresh-ccw,refresh-cw,repeat,reply,rocket,rotate-ccw,rotate-cw,ruler}.svg",
    "../node_modules/lucide-static/icons/{save,scan-search,scan-text,school,scroll,scroll-text,search,search-check,search-x,send,send-horizontal,server,settings,settings-2,share,share-2,shield,shield-check,shuffle,sidebar,skip-back,skip-forward,sliders-horizontal,smartphone,sparkle,sparkles,speech,spell-check,spell-check-2,square,square-check,square-pen,star,sticky-note,stop-circle,strikethrough,sun,sun-moon,table-of-contents,tag,tags,target,text,text-cursor,text-cursor-input,text-quote,text-search,text-select,thumbs-down,thumbs-up,timer,toggle-left,toggle-right,trash,trash-2,triangle-alert,trophy,type,underline,undo,undo-2,unlink,upload,user,user-plus,user-round,users,volume,volume-1,volume-2,volume-x,wand,wand-sparkles,wifi,wifi-off,wrench,x,zap,zoom-in,zoom-out}.svg",
  ],
  { query: "?url", import: "default", eager: true },
);

/**
 * The pattern removes two parts of the path, everything up to the last slash and the ending:
 * "../node_modules/lucide-static/icons/cloud-off.svg" becomes "cloud-off". A listed name for which
 * the package has no file gets no entry here, and is noticed only when somebody asks for it.
 */
const urls = new Map(Object.entries(files).map(([path, url]) => [path.replace(/^.*\/|\.svg$/g, ""), url]));

/** The image address of an icon of the icon set, for `iconUrl` props. */
export function iconUrlFor(name: string): string {
  const url = urls.get(name);
  // Compared with undefined, so that only a name without an entry counts as missing.
  if (url !== undefined) return url;
  // A missing picture is no reason to take the screen down; the message makes every test that sees it fail.
  console.error(`[icons] no icon named "${name}"`);
  // The circle has to stay in the list above, because it stands in for every unknown name. The
  // empty string keeps the return type a plain string should the circle itself have no entry.
  return urls.get("circle") ?? "";
}

/** The same as a CSS image value, for `--icon`-style variables. */
export function iconCssUrl(name: string): string {
  // The template makes the result a string for the type checker, whatever else cssUrl may return
  // by its type. An unknown name is handled before this point, so it yields the circle here too,
  // with the same message.
  return `${cssUrl(iconUrlFor(name))}`;
}
