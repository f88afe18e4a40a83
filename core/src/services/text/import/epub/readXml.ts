import { decodeHTML } from "entities";
import { XMLParser } from "fast-xml-parser";
import { onOneLine } from "#core/base/language/onOneLine.ts";

/** An element with its attributes under "@name", its own text under "#text" and its children under their names. */
export interface XmlElement {
  [member: string]: XmlNode | XmlNode[] | undefined;
}
type XmlNode = XmlElement | string;

const parser = new XMLParser({
  ignoreAttributes: false,
  attributeNamePrefix: "@",
  removeNSPrefix: true,
  parseTagValue: false,
  parseAttributeValue: false,
  maxNestedTags: 1000,
  // Entities that a document defines itself could grow without end. The others are decoded here.
  processEntities: false,
  tagValueProcessor: (_name, value) => decodeHTML(value),
  attributeValueProcessor: (_name, value) => decodeHTML(value),
});

/** Namespace prefixes are dropped: "dc:title" is "title". */
export function readXml(source: string): XmlElement {
  return parser.parse(source) as XmlElement;
}

/** The children of that name, whether there is none, one or several. */
export function childrenOf(parent: XmlElement | undefined, name: string): XmlElement[] {
  const found = parent?.[name];
  if (found === undefined) return [];
  return (Array.isArray(found) ? found : [found]).map((node) => (typeof node === "string" ? { "#text": node } : node));
}

export function childOf(parent: XmlElement | undefined, ...path: string[]): XmlElement | undefined {
  return path.reduce((element, name) => childrenOf(element, name)[0], parent);
}

export function textOf(element: XmlElement | undefined): string {
  const text = element?.["#text"];
  return typeof text === "string" ? onOneLine(text) : "";
}

/** The value of an attribute; empty if the element doesn't have it. */
export function attribute(element: XmlElement | undefined, name: string): string {
  const value = element?.[`@${name}`];
  return typeof value === "string" ? value : "";
}
