import type { ReactNode } from "react";
import { Navigate, useLocation } from "react-router";
import { useSessionUser } from "#core/session/useSessionUser.ts";
import { useOwnAddress } from "./ownAddresses.ts";

/** Lets nobody but signed-in readers see a screen. Nothing is drawn until it is known who is there. */
export function RequireAuth({ children }: { children: ReactNode }) {
  const { user, loading } = useSessionUser();
  const from = useLocation();
  const isOwnAddress = useOwnAddress(user?.id);
  if (loading) return null;
  if (user && !isOwnAddress) return <Navigate to="/" replace />;
  return user ? children : <Navigate to="/login" replace state={{ from }} />;
}

/** For the screens that lead in: who is signed in already goes home. */
export function GuestOnly({ children }: { children: ReactNode }) {
  const { user, loading } = useSessionUser();
  if (loading) return null;
  return user ? <Navigate to="/" replace /> : children;
}
