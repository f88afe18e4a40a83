import { htmlToText, isHidden, type MarkupText } from "./htmlToText.ts";
import { attributeOf, type Tag } from "./markup.ts";

/** How web pages present themselves to social networks. Books in HTML say "book", or nothing. */
const SAYS_ARTICLE = /<meta\s(?=[^<>]*\bog:type\b)[^<>]*\bcontent\s*=\s*["']?(?:article|website|blog)/i;
const SUBJECTS =
  "breadcrumbs?|catlinks|comment(?:s|list)?|copyright|editsection|footer|masthead|newsletter|noprint|promo|" +
  "related(?:[_-]\\w+)?|respond|screen-reader-text|shar(?:e|ing)|sharedaddy|sidebar|signup|skip|social|subscribe|widget-area";
const PARTS = "area|bar|box|buttons?|container|form|icons?|links?|list|section|tools|widget|wrap(?:per)?|\\d+";
/** Names of what stands beside an article: "comments", "social-share". What is called "page-with-sidebar" holds the article. */
const BESIDE_ARTICLE = new RegExp(
  `^(?!(?:category|tag|(?:[\\w-]*-)?(?:has|no|with))-|content-sidebar)(?:[\\w-]*[_-])?(?:${SUBJECTS})(?:[_-](?:${PARTS}))*$`,
  "i",
);
/** Longer names are made by programs and say nothing. Some would take hours to compare. */
const LONGEST_NAME = 100;
/**
 * An article has at least so much of the page's text. Less only announces it, or a name meant more than what stands
 * beside it.
 */
const LEAST_SHARE = 0.15;
const TITLE = /<h1[\s>]/i;

export const isWebArticle = (markup: string): boolean => SAYS_ARTICLE.test(markup);

/** The text of a saved web page, without what stands around the article. */
export function webArticleText(markup: string): MarkupText {
  const whole = htmlToText(markup);
  const isEnough = ({ text }: MarkupText) => text.length > whole.text.length * LEAST_SHARE;
  const article = htmlToText(titledElement(markup, "article") ?? titledElement(markup, "main") ?? "", isLeftOut);
  if (isEnough(article)) return article;
  const page = htmlToText(markup, isLeftOut);
  return isEnough(page) ? page : whole;
}

/** The element with the title, unless others are about as long: those are chapters, or the posts of a blog. */
function titledElement(markup: string, name: string): string | undefined {
  const elements = elementsOf(markup, name);
  const longest = elements.reduce((most, { length }) => Math.max(most, length), 0);
  const [element = "", ...others] = elements.filter(({ length }) => length > longest / 2);
  return others.length === 0 && TITLE.test(element) ? element : undefined;
}

/** Some articles hold others, such as those that they announce. */
function elementsOf(markup: string, name: string): string[] {
  const elements: string[] = [];
  let depth = 0;
  let start = 0;
  for (const { index, 1: slash } of markup.matchAll(new RegExp(`<(/?)${name}[\\s>]`, "gi"))) {
    if (depth === 0) start = index;
    depth = Math.max(0, depth + (slash === "/" ? -1 : 1));
    if (depth === 0) elements.push(markup.slice(start, index));
  }
  return elements;
}

function isLeftOut(tag: Tag): boolean {
  if (/^(?:html|body|main|article|h\d)$/.test(tag.name)) return false;
  const names = `${attributeOf(tag, "class") ?? ""} ${attributeOf(tag, "id") ?? ""}`.split(/\s+/);
  return (
    /^(?:aside|footer)$/.test(tag.name) ||
    isHidden(tag) ||
    names.some((name) => name.length <= LONGEST_NAME && BESIDE_ARTICLE.test(name))
  );
}
