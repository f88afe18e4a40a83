import { decodeHTML } from "entities";

export interface Tag {
  /** The element's name in lower case, without a namespace prefix. */
  name: string;
  isClosing: boolean;
  isSelfClosing: boolean;
  attributes: string;
}

/**
 * A tag ends at the first ">" outside quotes. A quoted value with a "<" ends where another attribute may begin, so that a
 * missing quote costs one tag and not the rest of the document. What must follow a name keeps the search from trying each
 * of its beginnings.
 */
const TOKEN =
  /<!--[\s\S]*?(?:-->|$)|<!\[CDATA\[([\s\S]*?)(?:\]\]>|$)|<(\/?)([a-z][^\s/<>]*)(?=[\s/>])([^"'<>]*(?:(?:"[^"<]*(?:"|<[^"]*"(?=[\s/>]))|'[^'<]*(?:'|<[^']*'(?=[\s/>])))[^"'<>]*)*|[^<>]*)>|<[!?/][^<>]*>|[^<]+|</gi;

/** A document type that lists entities, with tags of its own kind between the brackets. */
const DOCTYPE_WITH_ENTITIES = /<!doctype[^[<>]*\[[\s\S]*?\]\s*>/iy;

/** Elements whose text isn't shown on a page, or only where something else can't be. */
const WITHOUT_TEXT = new Set(
  (
    "head title script style template noscript noframes iframe audio video select textarea button " +
    "annotation annotation-xml"
  ).split(" "),
);

/** Walks through HTML or XHTML as it comes, well-formed or not. What holds no text of the page is left out. */
export function* readMarkup(source: string): Generator<Tag | string> {
  const markup = withoutEntityList(source);
  const token = new RegExp(TOKEN);
  const neverClosed = new Set<string>();
  for (let match = token.exec(markup); match; match = token.exec(markup)) {
    const [source, characterData, slash, qualifiedName = "", attributes = ""] = match;
    if (qualifiedName === "") {
      if (characterData !== undefined) yield characterData;
      else if (!/^<[!?/]/.test(source)) yield source;
      continue;
    }
    const name = qualifiedName.slice(qualifiedName.indexOf(":") + 1).toLowerCase();
    const tag: Tag = { name, isClosing: slash === "/", isSelfClosing: attributes.endsWith("/"), attributes };
    if (!WITHOUT_TEXT.has(name) || tag.isClosing || tag.isSelfClosing || neverClosed.has(name)) {
      yield tag;
      continue;
    }
    // A name may hold what means something else in a pattern, and would then take for ever to find.
    const closing = new RegExp(`</${qualifiedName.replace(/\W/g, "\\$&")}\\s*>`, "gi");
    closing.lastIndex = token.lastIndex;
    if (closing.test(markup)) token.lastIndex = closing.lastIndex;
    else neverClosed.add(name);
  }
}

/** Short texts and single characters, but nothing that holds others: these could grow without end. */
const DECLARED = /<!entity\s+([\w.-]+)\s+(?:"([^"&<%]{0,40}|&#\w+;)"|'([^'&<%]{0,40}|&#\w+;)')\s*>/gi;

/** A document without the list of the entities that it declares by itself, and with what they stand for in its text. */
function withoutEntityList(markup: string): string {
  const start = markup.search(/<!doctype/i);
  DOCTYPE_WITH_ENTITIES.lastIndex = start;
  const list = start >= 0 ? DOCTYPE_WITH_ENTITIES.exec(markup)?.[0] : undefined;
  if (list === undefined) return markup;
  const text = markup.slice(0, start) + markup.slice(start + list.length);
  const declared = new Map([...list.matchAll(DECLARED)].map(([, name, one, other]) => [name, one ?? other]));
  return declared.size === 0 ? text : text.replace(/&([\w.-]+);/g, (entity, name) => declared.get(name) ?? entity);
}

/** The value as it stands in the tag, character references included. */
export function attributeOf({ attributes }: Tag, name: string): string | undefined {
  const match = new RegExp(`(?:^|\\s)(?:[\\w-]+:)?${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)'|([^\\s"'>]+))`, "i").exec(
    attributes,
  );
  return match?.[1] ?? match?.[2] ?? match?.[3];
}

/** Shown as plain text, so character references are decoded. */
export function plainLine(source: string | undefined): string | undefined {
  return (
    decodeHTML(source ?? "")
      .replace(/\s+/g, " ")
      .trim() || undefined
  );
}
