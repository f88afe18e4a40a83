import { type FocusEvent, useState } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";

/** Whether the pointer is on a card. The keyboard's focus counts as well: the tabs of a card are for both. */
export function useCardHover(bookId: string) {
  const [hovered, setHovered] = useState(false);
  const [focused, setFocused] = useState(false);
  return {
    hovered: hovered || focused,
    hoverHandlers: {
      // Not `onMouseEnter`: a card that appears under a resting pointer wouldn't hear of it.
      onMouseOver() {
        if (hovered) return;
        clientLogger.info("[bookcard:hover] enter", { bookId });
        setHovered(true);
      },
      onMouseLeave() {
        clientLogger.info("[bookcard:hover] leave", { bookId });
        setHovered(false);
      },
      onFocus: ({ target }: FocusEvent) => setFocused(target.matches(":focus-visible")),
      onBlur: ({ currentTarget, relatedTarget }: FocusEvent) => {
        if (!currentTarget.contains(relatedTarget)) setFocused(false);
      },
    },
  };
}
