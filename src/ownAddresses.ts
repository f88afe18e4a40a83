import { useLayoutEffect } from "react";
import { useLocation } from "react-router";

const readerOf = (state: { reader?: string } | null) => state?.reader;

/**
 * Whether the address that is shown is this reader's to see. The back button also leads to those of whoever was here before, which
 * tell what they have read and searched for.
 */
export function useOwnAddress(readerId: string | undefined): boolean {
  const location = useLocation();
  const isOwn = [undefined, readerId].includes(readerOf(history.state));
  // biome-ignore lint/correctness/useExhaustiveDependencies: each address is marked when it is shown
  useLayoutEffect(() => {
    if (readerId && isOwn) history.replaceState({ ...history.state, reader: readerId }, "");
  }, [readerId, isOwn, location]);
  return isOwn;
}
