const MIMES: Record<string, string> = {
  png: "image/png",
  gif: "image/gif",
  webp: "image/webp",
};

/** The type of a picture by the ending of its name. A file with any other ending is most likely a JPEG. */
export function coverMimeOf(ext: string): string {
  return MIMES[ext.toLowerCase()] ?? "image/jpeg";
}

export function coverExtOfMediaType(mediaType: string): string {
  return Object.keys(MIMES).find((ext) => MIMES[ext] === mediaType) ?? "jpg";
}
