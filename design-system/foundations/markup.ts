import { type ClassValue, clsx } from "clsx";
import type { CSSProperties } from "react";

type CssVariable = `--${string}`;
type CssValue = string | number | null | undefined;

/** What every component needs to write its markup: class names, style variables, flags and defaults. */
export function mergeClassNames(...names: ClassValue[]): string {
  return clsx(...names);
}

/** An inline style of the variables that have a value. Geometry and colours of one instance travel this way. */
export function cssVars(variables: Record<CssVariable, CssValue>, style?: CSSProperties): CSSProperties {
  const given = Object.entries(variables).filter(([, value]) => value !== undefined && value !== null);
  return { ...Object.fromEntries(given), ...style };
}

/** A flag attribute that is present and empty when set, absent otherwise. */
export function flagAttr(on: unknown): "" | undefined {
  return on ? "" : undefined;
}

/** The props with a default for each one that was not passed; null counts as passed. */
export function mergeDefaults<P extends object, D extends Partial<P>>(props: P, defaults: D): P & Required<D> {
  const passed = Object.entries(props).filter(([, value]) => value !== undefined);
  return { ...defaults, ...Object.fromEntries(passed) } as P & Required<D>;
}

/** The end of a test id made from a label: lower case, blanks as hyphens. */
export function slugOf(label: string): string {
  return label.toLowerCase().replace(/\s+/g, "-");
}

/** An image address as a CSS image value. */
export function cssUrl(url: string | undefined): string | undefined {
  return url === undefined ? undefined : `url("${url.replaceAll('"', "%22").replaceAll("\n", "")}")`;
}
