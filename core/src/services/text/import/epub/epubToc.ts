import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { attributeOf, plainLine, readMarkup } from "../markup.ts";
import { decodeMarkup } from "../parseHtml.ts";
import { type Archive, unpackEntry } from "./archive.ts";
import { decodePath, type EpubPackage, folderOf, resolveEpubPath } from "./openEpub.ts";

export interface EpubTocLink {
  title: string;
  /** How deep the entry lies in the contents, from 1 on. */
  level: number;
  path: string;
  /** The element inside the document, if the link names one. */
  fragment: string;
}

/** The links of the table of contents: the one for older readers, else the navigation document. */
export function readTocLinks({ archive, ncxPath, navPath }: EpubPackage): EpubTocLink[] {
  const links = readLinks(archive, ncxPath, ncxToc, "epub NCX parse failed");
  return links.length > 0 ? links : readLinks(archive, navPath, navToc, "epub nav doc parse failed");
}

type Link = Omit<EpubTocLink, "path" | "fragment"> & { href: string };

function readLinks(
  archive: Archive,
  path: string | undefined,
  parse: (source: string) => Link[],
  warning: string,
): EpubTocLink[] {
  const bytes = path && unpackEntry(archive, path);
  if (!bytes) return [];
  try {
    return parse(decodeMarkup(bytes)).map(({ title, level, href }) => ({
      title,
      level,
      path: resolveEpubPath(folderOf(path), href),
      fragment: decodePath(href.split("#")[1] ?? ""),
    }));
  } catch (err) {
    clientLogger.warn(warning, err);
    return [];
  }
}

/** The links of contents for older readers. They are walked through like a page, since titles may hold further elements. */
function ncxToc(source: string): Link[] {
  const links: Link[] = [];
  const open: Link[] = [];
  let isInMap = false;
  let label: string | undefined;
  for (const token of readMarkup(source)) {
    const point = open.at(-1);
    if (typeof token === "string") {
      if (label !== undefined) label += token;
      continue;
    }
    const { name, isClosing } = token;
    if (name === "navmap") isInMap = !isClosing;
    else if (name === "navpoint" && isClosing) open.pop();
    else if (name === "navpoint" && isInMap) {
      const link = { title: "", level: open.length + 1, href: "" };
      links.push(link);
      open.push(link);
    } else if (name === "text") {
      if (isClosing && point) point.title ||= plainLine(label) ?? "";
      label = isClosing ? undefined : "";
    } else if (name === "content" && point) point.href ||= plainLine(attributeOf(token, "src")) ?? "";
  }
  return links.filter(({ title, href }) => title && href);
}

/** A navigation document is a page like any other, so it is read as one. */
function navToc(source: string): Link[] {
  const links: Link[] = [];
  let isInToc = false;
  let level = 0;
  let link: { href: string; title: string } | undefined;
  for (const token of readMarkup(source)) {
    if (typeof token === "string") {
      if (link) link.title += token;
      continue;
    }
    const { name, isClosing } = token;
    if (name === "nav") {
      isInToc =
        !isClosing && (/\btoc\b/.test(attributeOf(token, "type") ?? "") || attributeOf(token, "role") === "doc-toc");
      level = 0;
    } else if (link && name === "br") {
      link.title += " ";
    } else if (isInToc && name === "ol") {
      level += isClosing ? -1 : 1;
    } else if (isInToc && name === "a") {
      const title = plainLine(link?.title);
      if (isClosing && link?.href && title) links.push({ title, level, href: link.href });
      link = isClosing ? undefined : { href: plainLine(attributeOf(token, "href")) ?? "", title: "" };
    }
  }
  return links;
}
