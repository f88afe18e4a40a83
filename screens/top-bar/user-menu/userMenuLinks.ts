import type { LabelText } from "#screens/labelText.ts";

export interface UserMenuLink {
  /** Stands in the row's test id. */
  name: string;
  label: LabelText;
  icon: string;
  href: string;
  /** Only in the menu of wide layouts, or only in the sheet of the compact one. */
  only?: "wide" | "compact";
}

/** The rows of the user menu in their order. Signing out follows them. */
export const USER_MENU_LINKS: UserMenuLink[] = [
  { name: "settings", label: (t) => t("settings.title"), icon: "settings", href: "/settings" },
];
