import { useState } from "react";
import { useNavigate, useSearchParams } from "react-router";
import { useT } from "#core/base/locale/translate.ts";
import type { ReviewPosFilter } from "#core/study/review/dueWords.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { PageShell } from "#design/pages/PageShell.tsx";
import { addressAsLeft } from "../common/addressAsLeft.ts";
import { vocabularyBookPath } from "../common/addresses.ts";
import { ReviewHeader } from "./ReviewHeader.tsx";
import { ReviewModeToggle } from "./ReviewModeToggle.tsx";
import { ReviewSessionView } from "./ReviewSessionView.tsx";
import "./review.css";
import { useReviewSession } from "./useReviewSession.ts";

/** Words come back here until they stay. */
export function ReviewScreen() {
  const t = useT();
  const navigate = useNavigate();
  const [params] = useSearchParams();
  const bookId = params.get("bookId") ?? undefined;
  const [posFilter, setPosFilter] = useState<ReviewPosFilter>("all");
  const [showAll, setShowAll] = useState(params.get("showAll") === "1");
  const session = useReviewSession({ bookId, posFilter, showAll, compact: useCompact() });
  const goBack = () => navigate(addressAsLeft(bookId ? vocabularyBookPath(bookId) : "/"));

  return (
    <PageShell testId="review-page" column clipClass="u-abs-fill">
      {session.initialLoading ? (
        <p className="review-note" data-waits="">
          {t("common.loading")}
        </p>
      ) : (
        <main className="review-main">
          <ReviewHeader
            stats={session.stats}
            totalCount={session.totalCount}
            filter={{ value: posFilter, onChange: setPosFilter }}
            showAll={{ value: showAll, onChange: setShowAll }}
            onBack={goBack}
          />
          <div className="review-stage" data-tour-target="review">
            <ReviewModeToggle mode={session.mode} onSwitch={session.switchMode} />
            <ReviewSessionView
              session={session}
              ofOneBook={bookId !== undefined}
              showAll={showAll}
              onShowAll={() => setShowAll(true)}
              onBack={goBack}
            />
          </div>
        </main>
      )}
    </PageShell>
  );
}
