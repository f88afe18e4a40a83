import type { ReactNode } from "react";
import { DesktopProviders } from "./DesktopProviders.tsx";

export function DesktopAppShell({ children }: { children: ReactNode }) {
  return (
    <div className="u-contents">
      <DesktopProviders>{children}</DesktopProviders>
    </div>
  );
}
