/**
 * A browser writes the address of the link under the pointer, or with the focus, into a corner of its window, which the
 * window of a program doesn't do. No switch turns that off, so such a link has no address until it is pressed.
 *
 * The source text of this function runs in the page, so it uses nothing from outside itself.
 */
export function hideLinkAddresses(): void {
  if (navigator.userAgent.includes("Headless")) return;
  /** What each link has lost, and what it got so as to stay a link that can be reached. */
  const hidden = new Map<Element, { address: string; standIns: string[] }>();
  const giveBack = (link: Element) => {
    const { address = "", standIns = [] } = hidden.get(link) ?? {};
    hidden.delete(link);
    // The page may have set a new one meanwhile.
    if (!link.hasAttribute("href")) link.setAttribute("href", address);
    for (const name of standIns) link.removeAttribute(name);
  };
  const giveAllBack = () => [...hidden.keys()].forEach(giveBack);
  const hide = (target: EventTarget | null) => {
    const link = target instanceof Element && target.closest("a[href]");
    if (!link) return;
    const standIns = Object.entries({ role: "link", tabindex: "0" }).filter(([name]) => !link.hasAttribute(name));
    for (const [name, value] of standIns) link.setAttribute(name, value);
    hidden.set(link, { address: link.getAttribute("href") ?? "", standIns: standIns.map(([name]) => name) });
    link.removeAttribute("href");
  };
  const hideFocused = () => {
    // Only the keyboard's focus shows an address. One that comes with a press must not take it away from the click.
    if (document.activeElement?.matches(":focus-visible")) hide(document.activeElement);
  };
  const onPointer = ({ target }: Event) => {
    for (const link of hidden.keys()) {
      if (link !== document.activeElement && !(target instanceof Node && link.contains(target))) giveBack(link);
    }
    hide(target);
  };
  addEventListener("mouseover", onPointer, true);
  addEventListener("focusin", hideFocused, true);
  addEventListener("keyup", hideFocused, true);
  for (const type of ["mousedown", "keydown", "blur"]) addEventListener(type, giveAllBack, true);
  document.addEventListener("mouseleave", giveAllBack);
}
