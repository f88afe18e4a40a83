import { iconCssUrl } from "./icons.ts";
import { cssVars, mergeClassNames } from "./markup.ts";

export interface IconProps {
  /** A name of the icon set. */
  name: string;
  /** Edge length in px. */
  size?: number;
  className?: string;
}

/** A decorative icon in the colour of the text around it. The element that holds it carries the name. */
export function Icon({ name, size, className }: IconProps) {
  return (
    <span
      aria-hidden="true"
      className={mergeClassNames("icon-image", className)}
      style={cssVars({ "--icon": iconCssUrl(name), "--icon-size": size === undefined ? undefined : `${size}px` })}
    />
  );
}
