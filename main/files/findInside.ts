import type { Stats } from "node:fs";
import { stat } from "node:fs/promises";
import { join, sep } from "node:path";

export interface FoundFile {
  path: string;
  size: number;
}

/** The regular file that an address's path names in a folder. A path that climbs out of the folder names none. */
export async function findInside(folder: string, urlPath: string): Promise<FoundFile | undefined> {
  const path = resolveInside(folder, urlPath);
  if (path === undefined) return undefined;
  const found: Stats | undefined = await stat(path).catch(() => undefined);
  return found?.isFile() ? { path, size: found.size } : undefined;
}

function resolveInside(folder: string, urlPath: string): string | undefined {
  const path = join(folder, decodeURIComponent(urlPath.replace(/^\/+/, "")));
  return path === folder || path.startsWith(folder + sep) ? path : undefined;
}
