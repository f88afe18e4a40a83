let apiOrigin: string | undefined;

/** An empty origin is allowed: the backend is then the UI's own origin. */
export function setApiOrigin(origin: string): void {
  apiOrigin = origin.replace(/\/+$/, "");
}

export function getApiOrigin(): string {
  if (apiOrigin === undefined) throw new Error("core: apiOrigin not registered — call setApiOrigin at boot");
  return apiOrigin;
}

export function resolveApiUrl(path: string): string {
  const origin = getApiOrigin();
  return path.startsWith("/") ? `${origin}${path}` : path;
}
