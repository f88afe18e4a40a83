import { useEffect, useRef, useState } from "react";
import { useUrlParam } from "#core/base/registry/urlLocation.ts";

/**
 * A text of the address that is being typed. The router takes up a change a moment later than the field has to show
 * it: bound to the address alone, the field would lose letters and break the input of Chinese, Japanese and Korean.
 */
export function useTypedParam(name: string) {
  const { value: committed, set: commit } = useUrlParam(name, "");
  const [value, setValue] = useState(committed);
  const underWay = useRef<string[]>([]);

  useEffect(() => {
    const arrived = underWay.current.indexOf(committed);
    if (arrived >= 0) underWay.current.splice(0, arrived + 1);
    // Somebody else changed the address.
    else setValue(committed);
  }, [committed]);

  return {
    value,
    committed,
    set(next: string) {
      setValue(next);
      if (next === committed && underWay.current.length === 0) return;
      underWay.current.push(next);
      commit(next);
    },
  };
}
