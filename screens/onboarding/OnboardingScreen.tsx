import { useNavigate } from "react-router";
import { PageShell } from "#design/pages/PageShell.tsx";
import { OnboardingCard } from "./OnboardingCard.tsx";

export function OnboardingScreen() {
  const navigate = useNavigate();
  return (
    <PageShell testId="onboarding" clipClass="u-abs-fill">
      <main className="u-contents">
        <OnboardingCard onDone={() => navigate("/")} />
      </main>
    </PageShell>
  );
}
