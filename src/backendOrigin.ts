const SETTING = "CORVANE_BACKEND_ORIGIN";

/** The shell writes the backend's origin into the entry page; an empty one means the UI's own origin. */
export function readBackendOrigin(page: Document = document): string {
  const meta = page.querySelector<HTMLMetaElement>('meta[name="corvane-backend-origin"]');
  if (!meta || meta.dataset.state === "missing") {
    throw new Error(`${SETTING} is not set — desktop builds require it in .env.<mode>`);
  }
  return meta.content;
}
