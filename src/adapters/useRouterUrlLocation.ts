import { useLayoutEffect, useMemo, useRef } from "react";
import { useLocation, useNavigate } from "react-router";
import type { UrlLocation } from "#core/base/registry/urlLocation.ts";

export function useRouterUrlLocation(): UrlLocation {
  const { pathname, search } = useLocation();
  const navigate = useNavigate();
  const isShown = useRef(false);
  useLayoutEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  return useMemo(
    () => ({
      pathname,
      params: new URLSearchParams(search),
      replace(url) {
        // What a screen began may end when its reader is elsewhere: the address is no longer that screen's.
        if (isShown.current) navigate(url, { replace: true });
      },
    }),
    [pathname, search, navigate],
  );
}
