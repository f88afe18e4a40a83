import { useMemo } from "react";
import { useLocation, useNavigate } from "react-router";
import type { UrlLocation } from "#core/base/registry/urlLocation.ts";

export function useRouterUrlLocation(): UrlLocation {
  const { pathname, search } = useLocation();
  const navigate = useNavigate();
  return useMemo(
    () => ({
      pathname,
      params: new URLSearchParams(search),
      replace: (url) => navigate(url, { replace: true }),
    }),
    [pathname, search, navigate],
  );
}
