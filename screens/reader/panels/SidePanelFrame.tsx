import { type ReactNode, useRef } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { DrawerHeader, type DrawerHeaderProps } from "#design/dialogs/DrawerHeader.tsx";
import { useFocusFromKey } from "#design/interaction/useFocusFromKey.ts";
import { useKeptFocus } from "#design/interaction/useKeptFocus.ts";
import { useOpenerFocus } from "#design/interaction/useOpenerFocus.ts";
import { closePanel } from "./besidePage.ts";
import "./sidePanel.css";

interface SidePanelFrameProps extends Pick<DrawerHeaderProps, "title" | "count" | "closeTestId"> {
  /** A button beside the close button. */
  action?: Pick<DrawerHeaderProps, "actionIconUrl" | "actionTitle" | "actionTestId" | "onAction">;
  tourTarget?: string;
  testId?: string;
  children: ReactNode;
}

/** The column at the reader's right edge that every side panel stands in. */
export function SidePanelFrame({
  title,
  count,
  closeTestId,
  action,
  tourTarget,
  testId,
  children,
}: SidePanelFrameProps) {
  const t = useT();
  const ref = useRef<HTMLElement>(null);
  useOpenerFocus();
  useFocusFromKey(ref);
  return (
    <aside
      ref={ref}
      tabIndex={-1}
      className="el-side"
      data-testid={testId}
      data-tour-target={tourTarget}
      data-interactive=""
      aria-label={title}
    >
      <div className="el-side-head">
        <DrawerHeader
          edge="bar"
          variant="label"
          title={title}
          count={count}
          closeTestId={closeTestId}
          closeLabel={t("common.close")}
          onClose={closePanel}
          {...action}
        />
      </div>
      <div ref={useKeptFocus()} className="el-side-body">
        {children}
      </div>
    </aside>
  );
}
