import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import type { Page } from "playwright-core";

const axeSource = readFileSync(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");

const STANDARD = ["wcag2a", "wcag2aa", "wcag21a", "wcag21aa", "wcag22aa"];
/** Rules of the standard that the checker doesn't count among its settled ones yet. */
const FURTHER_RULES = ["label-content-name-mismatch"];
/** Rules that the standard leaves open, but that readers without sight find their way by. */
const LANDMARKS = ["landmark-one-main", "landmark-no-duplicate-main", "page-has-heading-one", "heading-order"];

/**
 * Lists what a reader would stumble over: whatever breaks WCAG 2.2 AA, pictures that don't load, stretched icons, and a
 * page wider than its window. `part` of a whole page needs no landmarks of its own.
 */
export async function auditPage(page: Page, { part = false } = {}): Promise<string[]> {
  await page.evaluate(axeSource);
  const rules = [...FURTHER_RULES, ...(part ? [] : LANDMARKS)];
  return [...(await page.evaluate(findBarriers, [STANDARD, rules])), ...(await page.evaluate(findDamage))];
}

interface Axe {
  run(
    context: object,
    options: object,
  ): Promise<{ violations: { id: string; nodes: { html: string; failureSummary: string }[] }[] }>;
}

/** Runs inside the page, like the function below: only their own texts reach it. */
async function findBarriers([tags, further]: string[][]): Promise<string[]> {
  const { axe } = window as unknown as { axe: Axe };
  // Controls that are turned off may be faint.
  const { violations } = await axe.run(
    { exclude: [["[data-hidden]"]] },
    {
      runOnly: { type: "tag", values: tags },
      rules: {
        ...Object.fromEntries(further!.map((rule) => [rule, { enabled: true }])),
        // The browser itself lets the keyboard into what scrolls.
        "scrollable-region-focusable": { enabled: false },
      },
      resultTypes: ["violations"],
    },
  );
  return violations.flatMap(({ id, nodes }) =>
    nodes.map(({ html, failureSummary }) => `${id}: ${html.slice(0, 160)} ${failureSummary.replace(/\s+/g, " ")}`),
  );
}

async function findDamage(): Promise<string[]> {
  const faults = new Set<string>();
  const nameOf = (element: Element) => `<${element.tagName.toLowerCase()} class="${element.getAttribute("class")}">`;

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

  const page = document.querySelector(".gallery-window, .u-screen-slot");
  if (page && page.scrollWidth > page.clientWidth) {
    const wide = [...page.querySelectorAll("*")].find((element) => {
      const right = element.getBoundingClientRect().right;
      return right > page.getBoundingClientRect().right + 1 && !element.closest(".specimen-stage");
    });
    faults.add(`wider than the window: ${wide ? nameOf(wide) : "the page"}`);
  }
  return [...faults];
}

/**
 * Lists the icons and marks of what is chosen that can't be seen in high contrast. The system then paints grounds in
 * its own colour, and an icon is a ground that is cut to its shape.
 */
export async function auditHighContrast(page: Page): Promise<string[]> {
  await page.emulateMedia({ forcedColors: "active" });
  return page.evaluate(() => {
    const canvas = getComputedStyle(document.documentElement).backgroundColor;
    const chosen = [...document.querySelectorAll("[aria-pressed=true], [aria-checked=true], [aria-selected=true]")]
      .filter((element) => getComputedStyle(element).outlineStyle === "none")
      .map((element) => `${element.className} that is chosen`);
    const icons = [...document.querySelectorAll("*")].flatMap((element) =>
      ["", "::before", "::after"]
        .map((part) => ({ part, style: getComputedStyle(element, part) }))
        .filter(({ style }) => style.content !== "none" && style.maskImage.startsWith("url("))
        .filter(({ style }) => style.backgroundColor === canvas)
        .map(({ part }) => `${element.className}${part}`),
    );
    return [...icons, ...chosen];
  });
}
