import { useEffect } from "react";
import type { AuthUser } from "#core/data/backend/AuthApi.ts";
import { useAuthStore } from "./useAuthStore.ts";

/** The signed-in user; asks for them when none is known. */
export function useSessionUser(): { user: AuthUser | null; loading: boolean } {
  const user = useAuthStore((s) => s.user);
  const loading = useAuthStore((s) => s.loading);
  useEffect(() => {
    if (!user) void useAuthStore.getState().fetchUser();
  }, [user]);
  return { user, loading };
}
