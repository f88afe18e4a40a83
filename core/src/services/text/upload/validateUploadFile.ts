import type { Translate } from "#core/base/locale/translate.ts";
import { fileExtensionOf, MAX_UPLOAD_BYTES, SUPPORTED_EXTS } from "../import/fileTypes.ts";

export type FileCheck = { valid: true } | { valid: false; error: string };

const BLANK_SCAN_BYTES = 64 * 1024;

/** What name and size tell, when a file is picked. */
export function validateUploadFile(file: Pick<File, "name" | "size">, translate: Translate): FileCheck {
  const ext = fileExtensionOf(file.name);
  if (!SUPPORTED_EXTS.includes(ext)) return { valid: false, error: `${translate("upload.unsupported")}: ${ext}` };
  if (file.size > MAX_UPLOAD_BYTES) return { valid: false, error: translate("upload.tooLarge") };
  return { valid: true };
}

/** Plain text is looked at before the import starts. Other formats are opened by the import only. */
export async function checkTextNotEmpty(file: File, translate: Translate): Promise<FileCheck> {
  const isBlank = /\.te?xt$/i.test(file.name) && (await isBlankText(file));
  return isBlank ? { valid: false, error: translate("upload.emptyFile") } : { valid: true };
}

/** Reads no further than the first letter. */
async function isBlankText(file: File): Promise<boolean> {
  const decoder = new TextDecoder();
  try {
    for (let at = 0; at < file.size; at += BLANK_SCAN_BYTES) {
      const bytes = await file.slice(at, at + BLANK_SCAN_BYTES).arrayBuffer();
      if (decoder.decode(bytes, { stream: true }).trim() !== "") return false;
    }
    return true;
  } catch {
    // The file may have been moved since it was picked. The import runs into the same and reports it.
    return false;
  }
}
