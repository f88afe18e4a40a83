import { md5 } from "js-md5";

/** Names one version of a text: the MD5 digest of its UTF-8 bytes, in lower-case hexadecimal digits. */
export function computeContentHash(text: string): string {
  return md5(text);
}
