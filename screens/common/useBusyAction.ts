import { useRef, useState } from "react";

/** Runs an action that takes a while, and ignores whoever asks for it again meanwhile. */
export function useBusyAction(action: () => unknown): { running: boolean; run: () => Promise<void> } {
  const [running, setRunning] = useState(false);
  const isRunning = useRef(false);
  const run = async () => {
    if (isRunning.current) return;
    isRunning.current = true;
    setRunning(true);
    try {
      await action();
    } finally {
      isRunning.current = false;
      setRunning(false);
    }
  };
  return { running, run };
}
