import type { LayoutKey } from "#core/text/pages/pages.ts";

/** A page of the reader that nobody sees, in the document and as large as the real one. */
export interface UnseenPage extends Pick<LayoutKey, "pageWidth" | "pageHeight"> {
  element: HTMLElement;
  remove(): void;
}

export interface PageLook extends Pick<LayoutKey, "fontSize" | "fontFamily"> {
  language: string;
}

type PutPage = (look: PageLook) => UnseenPage | undefined;

let put: PutPage | undefined;

/** Names who can put up such pages, as long as there is somebody. */
export function offerUnseenPages(putPage: PutPage | undefined): void {
  put = putPage;
}

export function putUnseenPage(look: PageLook): UnseenPage | undefined {
  return put?.(look);
}
