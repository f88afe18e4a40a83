/** What the import can read, in the order in which the dialog names it. */
export const FILE_TYPES = [
  { exts: [".txt", ".text"], mime: "text/plain" },
  { exts: [".epub"], mime: "application/epub+zip" },
  { exts: [".pdf"], mime: "application/pdf" },
  { exts: [".html", ".htm"], mime: "text/html" },
] as const;

export type SupportedExtension = (typeof FILE_TYPES)[number]["exts"][number];

export const SUPPORTED_EXTS: readonly string[] = FILE_TYPES.flatMap(({ exts }) => exts);
/** The file picker's filter. */
export const ACCEPT_ATTRIBUTE = SUPPORTED_EXTS.join(",");
export const SUPPORTED_FORMAT_LABEL = FILE_TYPES.map(({ exts }) => exts[0].slice(1)).join(" · ");

export const MAX_UPLOAD_BYTES = 100 * 1024 * 1024;

/** The last dot of a name and what follows, in lower case; empty for a name without a dot. */
export function fileExtensionOf(name: string): string {
  const dot = name.lastIndexOf(".");
  return dot < 0 ? "" : name.slice(dot).toLowerCase();
}
