import type { Page } from "playwright-core";

/** What differs from run to run, and what stands in its place. */
const CHANGING: readonly [RegExp, string][] = [
  [/[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}/g, "ID"],
  [/127\.0\.0\.1:\d+/g, "SERVER"],
  [/\d+ ms/g, "0 ms"],
  [/v\d+\.\d+\.\d+/g, "VERSION"],
  [/\d+\/\d+\/20\d\d|[A-Z][a-z]+ \d+, 20\d\d/g, "DAY"],
  [/time: [\d:]+/g, "time: NOW"],
  [/20\d\d/g, "YEAR"],
];

/** The whole page as it is read out to somebody who doesn't see it: every text, control and state. */
export async function whatIsSaid(page: Page): Promise<string> {
  const said = await page.locator("body").ariaSnapshot();
  return CHANGING.reduce((text, [changing, instead]) => text.replace(changing, instead), said);
}
