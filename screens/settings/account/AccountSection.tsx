import { useEffect, useState } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { Skeleton } from "#design/foundations/Skeleton.tsx";
import { AccountControls } from "./AccountControls.tsx";
import "./account.css";
import { ManageKeysPanel } from "./ManageKeysPanel.tsx";

export function AccountSection() {
  const userId = useAuthStore((state) => state.user?.id ?? null);
  const [managing, setManaging] = useState(false);
  const branch = managing ? "manage" : userId === null ? "skeleton" : "controls";
  useEffect(() => clientLogger.info("[account-section] branch", { branch, userId }), [branch, userId]);
  if (managing) return <ManageKeysPanel onBack={() => setManaging(false)} />;
  return (
    <section data-testid="settings-section-account">
      {userId === null ? <AccountSkeleton /> : <AccountControls onManageKeys={() => setManaging(true)} />}
    </section>
  );
}

function AccountSkeleton() {
  return (
    <div data-testid="settings-section-account-skeleton" className="account-controls">
      <Skeleton size="title" />
      <Skeleton size="card" />
      <Skeleton size="card" />
    </div>
  );
}
