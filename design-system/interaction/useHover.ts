/*
 * Tells whether the mouse is over the element that has `hoverHandlers`.
 */
import { useState } from "react";

export function useHover() {
  const [hovered, setHovered] = useState(false);
  return {
    hovered,
    hoverHandlers: { onMouseEnter: () => setHovered(true), onMouseLeave: () => setHovered(false) },
  };
}
