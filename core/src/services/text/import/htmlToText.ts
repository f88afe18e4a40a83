import { CJK } from "#core/base/language/cjk.ts";
import { isChapterLabel } from "./chapterStart.ts";
import { attributeOf, readMarkup, type Tag } from "./markup.ts";

/** The beginning and the end of these elements break the paragraph. */
const BLOCKS = new Set(
  (
    "address article aside blockquote body caption center dd details dialog dir div dl dt fieldset figcaption figure " +
    "footer form h1 h2 h3 h4 h5 h6 header hgroup hr html legend li main menu nav ol p pre search section summary " +
    "table tbody tfoot thead tr ul"
  ).split(" "),
);
const PARAGRAPH_BREAK = 2;
const WITHOUT_END = /^(?:area|br|col|embed|hr|img|input|link|meta|source|track|wbr)$/;

/** White space that is shown as one blank. Single blanks stay as they are. */
const WHITE_SPACE = /[ \t\n\f\r]{2,}|[\t\n\f\r]/g;
/** Chinese and Japanese are written without blanks: a line end in the source means nothing there. */
const LINE_END_IN_CJK = new RegExp(`(?<=[${CJK}])[ \\t\\r]*\\n[ \\t\\r\\n]*(?=[${CJK}])`, "g");

/** What the picture of a chapter's first letter is called. */
const INITIAL = /^["'\p{Pi}]?\p{Lu}$/u;

/** Elements in bold, as titles are set where they are no headings by name. */
const BOLD = /^(?:b|strong|big)$/;
const SAYS_TITLE = /title|(?:^|[\s_-])(?:cent(?:er|re)|chap|head|(?:c|ctr)(?:[\s_-]|$))/i;
const LONGEST_TITLE = 100;

/** The text of a paragraph that is only there to keep others apart. */
const NOTHING_BUT_BLANKS = /^(?:[\s\u00a0]|&nbsp;|&#160;|&#xa0;)+$/i;

export interface MarkupText {
  text: string;
  headings: Heading[];
  /** The offsets at which short paragraphs begin that are centred or bold. */
  setApart: number[];
  /** The offsets at which the elements with an id begin. */
  anchors: Map<string, number>;
}

export interface Heading {
  /** 1 to 6, as in the elements' names. */
  level: number;
  charOffset: number;
  /** The offset at which it ends: its lines may stand as far apart as paragraphs. */
  end: number;
}

/** The text of a document, its paragraphs parted by blank lines. Character references stay as they are. */
export function htmlToText(markup: string, isLeftOut: (tag: Tag) => boolean = isHidden): MarkupText {
  const anchors = new Map<string, number>();
  const headings: Heading[] = [];
  const setApart: number[] = [];
  /** How many elements around the text make it bold, or centre it. */
  let emphasis = 0;
  let isCentred = false;
  let isAllApart = false;
  let waitingIds: string[] = [];
  let waitingHeading = 0;
  let isInHeading = false;
  let text = "";
  let paragraphStart = 0;
  /** The text from `paragraphStart` on. To cut it out would copy all of a long text, once for each heading. */
  let paragraph = "";
  let lineBreaks = 0;
  let hasBlank = false;
  let isPreformatted = false;
  /** How far the current line stands in, for as long as it has nothing else. */
  let indent = "";
  let isReading = false;
  let hidden: { name: string; depth: number } | undefined;

  const breakLine = (count: number) => {
    lineBreaks = Math.min(PARAGRAPH_BREAK, lineBreaks + count);
    hasBlank = false;
  };
  const endParagraph = () => {
    if (isAllApart && paragraph !== "" && paragraph.length <= LONGEST_TITLE) setApart.push(paragraphStart);
  };
  const append = (source: string) => {
    const joined = source.includes("\n") ? source.replace(LINE_END_IN_CJK, "") : source;
    const line = joined.replace(WHITE_SPACE, " ");
    const words = text === "" ? line.trimStart() : line.startsWith(" ") ? line.slice(1) : line;
    if (line.startsWith(" ")) hasBlank = true;
    if (words === "") return;
    if ((text === "" || lineBreaks > 0) && NOTHING_BUT_BLANKS.test(words)) return;
    const gap = text === "" ? "" : lineBreaks > 0 ? "\n".repeat(lineBreaks) : hasBlank ? " " : "";
    text += gap;
    paragraph += gap;
    if (text === gap || lineBreaks === PARAGRAPH_BREAK) {
      endParagraph();
      isAllApart = true;
      paragraphStart = text.length;
      paragraph = "";
    }
    isAllApart &&= isCentred || emphasis > 0;
    for (const id of waitingIds) anchors.set(id, text.length);
    waitingIds = [];
    if (waitingHeading > 0) headings.push({ level: waitingHeading, charOffset: text.length, end: 0 });
    waitingHeading = 0;
    lineBreaks = 0;
    hasBlank = words.endsWith(" ");
    const shown = hasBlank ? words.slice(0, -1) : words;
    text += shown;
    paragraph += shown;
  };

  for (const token of readMarkup(markup)) {
    if (typeof token === "string") {
      if (isReading || hidden) continue;
      if (!isPreformatted) append(token);
      else {
        for (const [at, line] of token.split("\n").entries()) {
          if (at > 0) {
            breakLine(1);
            indent = "";
          }
          const [blanks = ""] = (lineBreaks > 0 && /^[ \t]+/.exec(line)) || [];
          indent += keepBlanks(blanks);
          if (blanks === line) continue;
          append(indent + line.slice(blanks.length));
          indent = "";
        }
      }
      continue;
    }
    const { name, isClosing } = token;
    if (name === hidden?.name && !token.isSelfClosing) hidden.depth += isClosing ? -1 : 1;
    else if (!hidden && canHide(token) && isLeftOut(token)) hidden = { name, depth: 1 };
    if (hidden?.depth === 0) hidden = undefined;
    // The readings above Japanese characters would stand between the words.
    if (name === "rt" || name === "rp") isReading = !isClosing;
    else if (name === "ruby" || name === "rb") isReading = false;
    else if (name === "br") breakLine(1);
    else if (name === "td" || name === "th") hasBlank = true;
    else if (BOLD.test(name)) emphasis = Math.max(0, emphasis + (isClosing ? -1 : 1));
    else if (BLOCKS.has(name)) {
      breakLine(PARAGRAPH_BREAK);
      if (name === "center") emphasis = Math.max(0, emphasis + (isClosing ? -1 : 1));
      isCentred = !isClosing && isSetApart(token);
      isReading = false;
      if (name === "pre") isPreformatted = !isClosing;
      if (/^h\d$/.test(name)) {
        // The number of a chapter and its title are one heading.
        const heading = headings.at(-1);
        if (isClosing && isInHeading && waitingHeading === 0 && heading) heading.end = text.length;
        isInHeading = !isClosing;
        const isTitle = heading?.charOffset === paragraphStart && isChapterLabel(paragraph);
        if (isTitle && !isClosing) lineBreaks = 1;
        else waitingHeading = isClosing ? 0 : Number(name.charAt(1));
      }
    } else if (name === "img" && !hidden) {
      const alt = attributeOf(token, "alt") ?? "";
      if (INITIAL.test(alt)) append(alt);
    }
    if (isClosing || token.attributes === "") continue;
    const id = attributeOf(token, "id") ?? (name === "a" ? attributeOf(token, "name") : undefined);
    if (!id) continue;
    // A mark inside a paragraph stands for the whole paragraph: chapters don't begin within one.
    if (text === "" || lineBreaks === PARAGRAPH_BREAK) waitingIds.push(id);
    else anchors.set(id, paragraphStart);
  }
  // An element that never ends hides nothing: that would be the rest of the document. Nor does one around everything.
  if (isLeftOut !== nothing && (hidden || text === "")) {
    return htmlToText(markup, isLeftOut === isHidden ? nothing : isHidden);
  }
  endParagraph();
  return { text: text.trimEnd(), anchors, headings, setApart };
}

function isSetApart(tag: Tag): boolean {
  if (tag.attributes === "") return false;
  const says = (attribute: string, pattern: RegExp) => pattern.test(attributeOf(tag, attribute) ?? "");
  return says("align", /center/i) || says("style", /center|bold/i) || says("class", SAYS_TITLE);
}

/** The blanks before a line, as ones that stay: plain ones are taken away there. */
const keepBlanks = (blanks: string) => blanks.replaceAll("\t", "    ").replaceAll(" ", "\u00a0");

const nothing = () => false;

const canHide = ({ name, isClosing, isSelfClosing }: Tag): boolean =>
  !isClosing && !isSelfClosing && !WITHOUT_END.test(name);

export function isHidden(tag: Tag): boolean {
  const { name, attributes } = tag;
  if (name !== "nav" && !/hidden|none|page|navigation|skip/i.test(attributes)) return false;
  const says = (attribute: string, pattern: RegExp) => pattern.test(attributeOf(tag, attribute) ?? "");
  return (
    // The menus of a saved web page. The table of contents of a book stays, as in print.
    (name === "nav" && !says("type", /\btoc\b/) && !says("role", /\btoc\b/)) ||
    says("role", /^navigation$/) ||
    /\shidden(?=[\s=]|$)/.test(attributes.replace(/"[^"]*"|'[^']*'/g, '""')) ||
    says("style", /display\s*:\s*none/i) ||
    // "Skip to content", which only shows to who goes through the page by keys.
    says("class", /(?:^|[\s_-])skip[_-]?(?:link|nav|to)/i) ||
    // The page numbers of a printed edition would stand in mid-sentence.
    says("class", /(?:^|\s)page-?num(?:ber)?s?(?:\s|$)/i) ||
    says("type", /\bpagebreak\b/) ||
    says("role", /\bdoc-pagebreak\b/)
  );
}
