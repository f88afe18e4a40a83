/**
 * Runs inside a page and lists what a reader would stumble over: text too faint for its ground, controls without a
 * name, pictures that don't load, stretched icons, and a page wider than its window. It has to stand alone, since only its own text reaches the page.
 */
export async function auditPage(): Promise<string[]> {
  const faults = new Set<string>();
  const canvas = document.createElement("canvas");
  canvas.width = canvas.height = 1;
  const context = canvas.getContext("2d", { willReadFrequently: true })!;

  const luminance = () => {
    const [r, g, b] = [...context.getImageData(0, 0, 1, 1).data].map((value) => {
      const part = value / 255;
      return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
    });
    return 0.2126 * r! + 0.7152 * g! + 0.0722 * b!;
  };
  const paint = (color: string) => {
    context.fillStyle = color;
    context.fillRect(0, 0, 1, 1);
  };
  const nameOf = (element: Element) => `<${element.tagName.toLowerCase()} class="${element.getAttribute("class")}">`;

  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode.textContent!.trim();
    const element = texts.currentNode.parentElement!;
    if (text === "" || !element.checkVisibility() || element.closest("[aria-hidden=true]")) continue;
    const ancestors: Element[] = [];
    for (let each: Element | null = element; each; each = each.parentElement) ancestors.unshift(each);
    // What is turned off may be faint.
    if (ancestors.some((each) => Number(getComputedStyle(each).opacity) < 1)) continue;

    paint("#fff");
    for (const each of ancestors) paint(getComputedStyle(each).backgroundColor);
    const ground = luminance();
    const style = getComputedStyle(element);
    paint(style.color);
    const ink = luminance();
    const contrast = (Math.max(ground, ink) + 0.05) / (Math.min(ground, ink) + 0.05);
    const needed = Number.parseFloat(style.fontSize) >= 24 ? 3 : 4.5;
    if (contrast < needed) faults.add(`contrast ${contrast.toFixed(2)}: "${text.slice(0, 40)}" in ${nameOf(element)}`);
  }

  for (const control of document.querySelectorAll("button, a[href], input, textarea, select, [role=button]")) {
    // Of use to the eye alone, and out of the keyboard's way.
    if (control.matches("[aria-hidden=true][tabindex='-1']")) continue;
    const labels = "labels" in control ? [...((control.labels as NodeListOf<Element> | null) ?? [])] : [];
    const labelledBy = (control.getAttribute("aria-labelledby") ?? "")
      .split(" ")
      .map((id) => document.getElementById(id));
    const names = [control, ...labels, ...labelledBy].map((element) => element?.textContent ?? "");
    names.push(control.getAttribute("aria-label") ?? "", control.getAttribute("title") ?? "");
    if (names.every((name) => name.trim() === "")) faults.add(`no name: ${nameOf(control)}`);
  }

  for (const image of document.images) {
    if (image.loading === "lazy") continue;
    await image.decode().catch(() => faults.add(`no picture: ${nameOf(image)}`));
  }

  for (const element of document.querySelectorAll("*")) {
    for (const part of ["", "::before", "::after"]) {
      const { maskImage, width, height } = getComputedStyle(element, part);
      if (maskImage.includes("#icon-") && width !== height) faults.add(`stretched icon: ${nameOf(element)}${part}`);
    }
  }

  const page = document.querySelector(".gallery-window");
  if (page && page.scrollWidth > page.clientWidth) {
    const wide = [...page.querySelectorAll("*")].find((element) => {
      const right = element.getBoundingClientRect().right;
      return right > page.clientWidth + 1 && !element.closest(".specimen-stage");
    });
    faults.add(`wider than the window: ${wide ? nameOf(wide) : "the page"}`);
  }
  return [...faults];
}
