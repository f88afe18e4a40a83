import { PageIndicator, type PageIndicatorProps } from "#design/controls/PageIndicator.tsx";
import { usePageNumbers } from "./usePageNumbers.ts";

/** On its own, so that a turn of the page leaves the buttons around it alone. */
export function CurrentPageIndicator(props: Omit<PageIndicatorProps, keyof ReturnType<typeof usePageNumbers>>) {
  return <PageIndicator {...props} {...usePageNumbers()} />;
}
