import { LockedFileError } from "../importErrors.ts";
import type { ParsedBook } from "../parsedBook.ts";
import { decodeMarkup } from "../parseHtml.ts";
import { type Archive, CONTAINER_PATH, onceEach, openArchive, unpackEntry } from "./archive.ts";
import { attribute, childOf, childrenOf, readXml, textOf, type XmlElement } from "./readXml.ts";

export interface EpubManifestItem {
  id: string;
  fullPath: string;
  mediaType: string;
  /** What the item is for: "nav" and "cover-image" concern us. */
  properties: string[];
}

export interface EpubPackage {
  archive: Archive;
  manifest: Map<string, EpubManifestItem>;
  /** The text documents in reading order, each once. */
  spine: EpubManifestItem[];
  metadata: Pick<ParsedBook, "title" | "author" | "isbn" | "declaredLanguage">;
  coverID?: string;
  ncxPath?: string;
  navPath?: string;
}

export function openEpub(bytes: Uint8Array): EpubPackage {
  const archive = openArchive(bytes);
  const container = readXml(readRequired(archive, CONTAINER_PATH));
  const opfPath = resolveEpubPath("", attribute(childOf(container, "container", "rootfiles", "rootfile"), "full-path"));
  if (opfPath === "") throw new Error("epub: container.xml missing rootfile");
  const opf = childOf(readXml(readRequired(archive, opfPath)), "package");

  const manifest = new Map<string, EpubManifestItem>();
  for (const item of childrenOf(childOf(opf, "manifest"), "item")) {
    const id = attribute(item, "id");
    const href = attribute(item, "href");
    if (id === "" || href === "") continue;
    manifest.set(id, {
      id,
      fullPath: resolveEpubPath(folderOf(opfPath), href),
      mediaType: attribute(item, "media-type"),
      properties: attribute(item, "properties").split(/\s+/),
    });
  }
  const items = [...manifest.values()];
  const documents = items.filter(({ mediaType }) => mediaType === "application/xhtml+xml");
  const spine = childOf(opf, "spine");
  const metadata = childOf(opf, "metadata");
  const chapters = childrenOf(spine, "itemref").flatMap((itemref) => manifest.get(attribute(itemref, "idref")) ?? []);
  const encrypted = encryptedPaths(archive);
  if (chapters.some(({ fullPath }) => encrypted.has(fullPath))) throw new LockedFileError("epub: encrypted chapters");
  return {
    archive,
    manifest,
    spine: onceEach(archive, chapters),
    metadata: {
      title: textOf(childOf(metadata, "title")) || undefined,
      author: textOf(childOf(metadata, "creator")) || undefined,
      isbn: childrenOf(metadata, "identifier").map(isbnOf).find(Boolean),
      declaredLanguage: textOf(childOf(metadata, "language")) || undefined,
    },
    coverID: childrenOf(metadata, "meta")
      .filter((meta) => attribute(meta, "name") === "cover")
      .map((meta) => attribute(meta, "content"))
      .find(Boolean),
    ncxPath: manifest.get(attribute(spine, "toc"))?.fullPath,
    navPath: (
      documents.find(({ properties }) => properties.includes("nav")) ??
      documents.find(({ fullPath }) => /nav/i.test(fullPath))
    )?.fullPath,
  };
}

/** Most books with such a list only have their fonts encrypted, which nobody misses here. */
function encryptedPaths(archive: Archive): Set<string> {
  const bytes = unpackEntry(archive, "META-INF/encryption.xml");
  const list = bytes && childOf(readXml(decodeMarkup(bytes)), "encryption");
  return new Set(
    childrenOf(list, "EncryptedData").map((data) =>
      resolveEpubPath("", attribute(childOf(data, "CipherData", "CipherReference"), "URI")),
    ),
  );
}

/** An address inside the archive, without its fragment. */
export function resolveEpubPath(folder: string, href: string): string {
  const [path = ""] = href.replaceAll("\\", "/").split("#", 1);
  const segments: string[] = [];
  for (const segment of (path.startsWith("/") ? path : folder + path).split("/")) {
    if (segment === "..") segments.pop();
    else if (segment !== "" && segment !== ".") segments.push(segment);
  }
  return decodePath(segments.join("/"));
}

/** The folder of a path, with the slash at its end; empty for the root. */
export function folderOf(path: string): string {
  return path.slice(0, path.lastIndexOf("/") + 1);
}

export function decodePath(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    // A bare percent sign is a character like any other.
    return path;
  }
}

function readRequired(archive: Archive, path: string): string {
  const bytes = unpackEntry(archive, path);
  if (!bytes) throw new Error(`epub: missing zip entry ${path}`);
  return decodeMarkup(bytes);
}

function isbnOf(identifier: XmlElement): string {
  const text = textOf(identifier);
  if (attribute(identifier, "scheme").toUpperCase() === "ISBN" && text !== "") return text;
  return /^(?:urn:)?isbn:(.*)$/i.exec(text)?.[1]?.trim() ?? "";
}
