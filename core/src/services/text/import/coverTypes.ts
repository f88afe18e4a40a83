const MIMES: Record<string, string> = {
  png: "image/png",
  gif: "image/gif",
  webp: "image/webp",
};

/** Of all that has another name, JPEG is the likeliest. */
export function coverMimeOf(ext: string): string {
  return MIMES[ext.toLowerCase()] ?? "image/jpeg";
}

export function coverExtOfMediaType(mediaType: string): string {
  return Object.keys(MIMES).find((ext) => MIMES[ext] === mediaType) ?? "jpg";
}
