/*
 * Decodes the bytes of a web page once and draws the text, table of contents, title, author and
 * language from that one string.
 */
import { decodeText } from "./decodeText.ts";
import { headingsToc } from "./headingsToc.ts";
import { htmlToText } from "./htmlToText.ts";
import { plainLine } from "./markup.ts";
import type { ParsedBook } from "./parsedBook.ts";
import { isWebArticle, webArticleText } from "./webArticle.ts";

const DECLARATION_BYTES = 1024;

export function parseHtml(bytes: Uint8Array): ParsedBook {
  const markup = decodeMarkup(bytes);
  const { text, headings, setApart } = isWebArticle(markup) ? webArticleText(markup) : htmlToText(markup);
  return {
    text,
    toc: headingsToc(text, headings, setApart),
    setApart,
    title: htmlTitle(markup),
    author: htmlAuthor(markup),
    declaredLanguage: /<html\s[^<>]*?\blang\s*=\s*["']?([\w-]+)/i.exec(markup)?.[1],
  };
}

/** Decodes HTML or XML, which may say in its first lines how it was saved. */
export function decodeMarkup(bytes: Uint8Array): string {
  // This decoding gives one character per byte and fails on none, so a declaration in ASCII can be
  // read before the real encoding is known.
  const beginning = new TextDecoder("latin1").decode(bytes.subarray(0, DECLARATION_BYTES));
  // The second half finds "utf-8" in both `<meta charset="utf-8">` and `content="text/html;
  // charset=utf-8"`.
  const declaration = /^\s*<\?xml[^>]*\sencoding\s*=\s*["']([\w-]+)|<meta\s[^>]*charset\s*=\s*["']?\s*([\w-]+)/i.exec(
    beginning,
  );
  return decodeText(bytes, declaration?.[1] ?? declaration?.[2]);
}

function htmlTitle(markup: string): string | undefined {
  return plainLine(/<title(?:\s[^<>]*)?>([^<]*)/i.exec(markup)?.[1]);
}

function htmlAuthor(markup: string): string | undefined {
  const tag = markup.match(/<meta\s[^<>]*>/gi)?.find((meta) => /\bname\s*=\s*["']?author\b/i.test(meta)) ?? "";
  // Each kind of quotation mark has a group of its own, so `"L'auteur"` keeps its apostrophe. An
  // empty value counts as none.
  return plainLine(/\bcontent\s*=\s*(?:"([^"]*)"|'([^']*)')/i.exec(tag)?.slice(1).find(Boolean));
}
