import type { AuthUser } from "#core/data/backend/AuthApi.ts";

type DisplayedUser = Partial<Pick<AuthUser, "nickname" | "username" | "email">> | null | undefined;

export function userDisplayName(user: DisplayedUser): string {
  return user?.nickname ?? user?.username ?? "?";
}

export function userInitial(user: DisplayedUser): string {
  // An empty name has no first character and becomes "?" too.
  const [initial = "?"] = userDisplayName(user);
  return initial.toUpperCase();
}

export function userEmail(user: DisplayedUser): string {
  return user?.email ?? "";
}
