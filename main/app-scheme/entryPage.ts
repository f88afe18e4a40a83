const SETTING = /<meta name="corvane-backend-origin"[^>]*>/;

/** Writes the backend's origin into the page: empty for the page's own origin, undefined for a faulty build. */
export function entryPage(html: string, backendOrigin: string | undefined): string {
  if (!SETTING.test(html)) throw new Error("the entry page has no place for the backend's origin");
  const value = backendOrigin === undefined ? 'data-state="missing"' : `content="${escapeAttribute(backendOrigin)}"`;
  return html.replace(SETTING, () => `<meta name="corvane-backend-origin" ${value} />`);
}

function escapeAttribute(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll('"', "&quot;").replaceAll("<", "&lt;");
}
