import { createContext, useContext } from "react";

/** The ground a component lies on. Light is mostly written as no paper at all. */
export type Paper = "light" | "night";

export const PaperContext = createContext<Paper | undefined>(undefined);

export function usePaper(): Paper | undefined {
  return useContext(PaperContext);
}

/** The `data-paper` value of a `paper` prop; anything but a known paper gives no attribute. */
export function normalizePaper(paper: string | null | undefined): Paper | undefined {
  return paper === "night" || paper === "light" ? paper : undefined;
}

/** The `data-paper` value of a component that takes a `paper` prop and otherwise follows its surroundings. */
export function usePaperOr(paper: string | null | undefined): Paper | undefined {
  const surroundings = usePaper();
  return normalizePaper(paper) ?? surroundings;
}
