import { useEffect } from "react";
import { useT } from "#core/base/locale/translate.ts";

export function DocumentTitle() {
  const title = useT()("app.title");
  useEffect(() => {
    document.title = title;
  }, [title]);
  return null;
}
