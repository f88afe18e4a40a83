/**
 * A browser writes the address of the link under the pointer into a corner of its window, which the window of a program
 * doesn't do. No switch turns that off, so a link has no address while the pointer only rests on it.
 *
 * The source text of this function runs in the page, so it uses nothing from outside itself.
 */
export function hideLinkAddresses(): void {
  if (navigator.userAgent.includes("Headless")) return;
  let link: Element | null = null;
  let address = "";
  const giveBack = () => {
    // The page may have set a new one meanwhile.
    if (link && !link.hasAttribute("href")) link.setAttribute("href", address);
    link = null;
  };
  const hide = ({ target }: Event) => {
    if (!(target instanceof Element) || link?.contains(target)) return;
    giveBack();
    link = target.closest("a[href]");
    // Without its address it would lose the focus.
    if (link === document.activeElement) link = null;
    address = link?.getAttribute("href") ?? "";
    link?.removeAttribute("href");
  };
  addEventListener("mouseover", hide, true);
  for (const type of ["mousedown", "keydown", "blur"]) addEventListener(type, giveBack, true);
  document.addEventListener("mouseleave", giveBack);
}
