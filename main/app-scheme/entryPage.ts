const SETTING = /<meta name="corvane-backend-origin"[^>]*>/;

/** Tells the page where the backend is. An empty origin stands for the page's own, none at all for a faulty build. */
export function entryPage(html: string, backendOrigin: string | undefined): string {
  if (!SETTING.test(html)) throw new Error("the entry page has no place for the backend's origin");
  const value = backendOrigin === undefined ? 'data-state="missing"' : `content="${escapeAttribute(backendOrigin)}"`;
  return html.replace(SETTING, () => `<meta name="corvane-backend-origin" ${value} />`);
}

function escapeAttribute(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll('"', "&quot;").replaceAll("<", "&lt;");
}
