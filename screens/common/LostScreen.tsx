import { useEffect } from "react";
import { useRouteError } from "react-router";
import { useT } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { Button } from "#design/foundations/Button.tsx";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { useInAppLink } from "#design/interaction/useInAppLink.ts";
import { EmptyState } from "#design/pages/EmptyState.tsx";
import { PageShell } from "#design/pages/PageShell.tsx";

/** For an address that leads nowhere and for a screen that broke: the way back to the shelf. */
export function LostScreen() {
  const t = useT();
  const error = useRouteError();
  useEffect(() => {
    if (error) clientLogger.report.error("[router] screen failed", error);
  }, [error]);
  return (
    <PageShell testId="lost-screen" clipClass="u-abs-fill">
      <main className="u-contents">
        <EmptyState fill paper={usePaper() === "night" ? "night" : "light"} title={t("error.title")}>
          <Button asChild variant="primary" size="md">
            <a data-testid="lost-home" {...useInAppLink("/")}>
              {t("error.backToBookshelf")}
            </a>
          </Button>
        </EmptyState>
      </main>
    </PageShell>
  );
}
