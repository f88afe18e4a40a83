import type { Page } from "playwright-core";

/** What the browser tells a screen reader of an element. */
interface SpokenNode {
  nodeId: string;
  parentId?: string;
  ignored: boolean;
  role?: { value: string };
  name?: { value: string };
}

const CONTROL =
  /^(button|link|textbox|searchbox|checkbox|radio|switch|slider|tab|menuitem.*|option|combobox|spinbutton)$/;
/** Whoever hears a page knows in which of these they are. */
const PART = /^(banner|main|complementary|dialog|region|group|navigation|search|toolbar|menu|listbox|combobox)$/;

/**
 * Lists what somebody would stumble over who hears the page: controls without a name, different ones in the same part of the
 * page that share one, and texts that are read in the voice of another language. `words` tells the languages of the texts,
 * by words that only these have, and `own` the texts of the interface.
 */
export async function auditSpeech(
  page: Page,
  words: Readonly<Record<string, RegExp>>,
  own: readonly string[],
): Promise<string[]> {
  const session = await page.context().newCDPSession(page);
  const { nodes } = (await session.send("Accessibility.getFullAXTree")) as { nodes: SpokenNode[] };
  await session.detach();
  const byId = new Map(nodes.map((node) => [node.nodeId, node]));
  const partOf = ({ parentId }: SpokenNode): SpokenNode | undefined => {
    const parent = byId.get(parentId ?? "");
    return !parent || (!parent.ignored && PART.test(parent.role?.value ?? "")) ? parent : partOf(parent);
  };
  const callOf = (node: SpokenNode | undefined) => `${node?.role?.value} "${node?.name?.value.trim() ?? ""}"`;
  const controls = nodes.filter(({ ignored, role }) => !ignored && CONTROL.test(role?.value ?? ""));
  const dialogs = nodes.filter(({ ignored, role, name }) => !ignored && role?.value === "dialog" && !name?.value);
  const alike = Map.groupBy(controls, (control) => `${callOf(control)} in part ${partOf(control)?.nodeId}`);
  const faults = [...alike.values()].flatMap((those) => {
    const call = `${callOf(those[0])} in ${callOf(partOf(those[0] as SpokenNode))}`;
    if (/^\w+ ""/.test(call)) return `no name: ${call}`;
    return those.length > 1 ? `${those.length} have one name: ${call}` : [];
  });
  const languages = Object.entries(words).map(([language, { source }]) => [language, source] as const);
  faults.push(...dialogs.map(() => "a dialog has no name"));
  return [...faults, ...(await page.evaluate(findMisspoken, { languages, own }))];
}

/** Runs inside the page. */
function findMisspoken({
  languages,
  own,
}: {
  languages: readonly (readonly [language: string, words: string])[];
  own: readonly string[];
}): string[] {
  const faults = new Set<string>();
  const known = languages.map(([language, words]) => ({ language, words: new RegExp(words, "iu") }));
  const check = (text: string, element: Element) => {
    const isHeard = element.checkVisibility() && !element.closest("[aria-hidden=true], textarea");
    if (!isHeard || !/\p{L}{2}/u.test(text)) return;
    const voice = element.closest("[lang]")?.getAttribute("lang")?.replace(/-.*/, "");
    const isOwn = own.includes(text.trim());
    const language = isOwn ? document.documentElement.lang : known.find(({ words }) => words.test(text))?.language;
    if (!language || voice === language) return;
    faults.add(`${language} in the voice of ${voice}: "${text.trim().slice(0, 60)}" in .${element.className}`);
  };
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  for (let text = texts.nextNode() as Text | null; text; text = texts.nextNode() as Text | null) {
    check(text.data, text.parentElement as Element);
  }
  return [...faults];
}
