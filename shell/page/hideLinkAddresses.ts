/**
 * Keeps the browser from showing the address of the link under the pointer, or with the focus, in a corner of the
 * window, as a program's window doesn't do. No switch turns that off, so such a link has no address until it is
 * pressed.
 */
export function hideLinkAddresses(): void {
  if (navigator.userAgent.includes("Headless")) return;
  /** The address that each link has lost, and the attributes that it got so that it can still be reached. */
  const hidden = new Map<Element, { address: string; standIns: string[] }>();
  const giveBack = (link: Element) => {
    const { address = "", standIns = [] } = hidden.get(link) ?? {};
    hidden.delete(link);
    // The page may have set a new address meanwhile.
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
    // Only focus by the keyboard shows an address. A link that gets the focus by a press needs its address for the
    // click.
    if (document.activeElement?.matches(":focus-visible")) hide(document.activeElement);
  };
  const onPointer = ({ target }: Event) => {
    for (const link of hidden.keys()) {
      if (link !== document.activeElement && !(target instanceof Node && link.contains(target))) giveBack(link);
    }
    hide(target);
  };
  addEventListener("mouseover", onPointer, true);
  const onClick = ({ target }: Event) => {
    // A press on a button in a link isn't one on the link, and the pointer stays there.
    if (target instanceof Element && !target.closest("a, button")?.matches("button")) giveAllBack();
  };
  addEventListener("click", onClick, true);
  addEventListener("auxclick", onClick, true);
  addEventListener("focusin", hideFocused, true);
  addEventListener("keyup", hideFocused, true);
  for (const type of ["keydown", "blur"]) addEventListener(type, giveAllBack, true);
  document.addEventListener("mouseleave", giveAllBack);
}
