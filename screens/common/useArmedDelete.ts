import { useEffect, useRef, useState } from "react";

const DELETE_CONFIRM_MS = 3000;

/** The first press arms an entry of a list for a while, the second one deletes it. */
export function useArmedDelete(onDelete: (entryId: string) => void) {
  const [armed, setArmed] = useState<string | null>(null);
  const timers = useRef(new Set<ReturnType<typeof setTimeout>>());
  useEffect(() => {
    const started = timers.current;
    return () => {
      for (const timer of started) clearTimeout(timer);
    };
  }, []);
  return {
    armed,
    pressDelete(entryId: string) {
      if (entryId === armed) {
        setArmed(null);
        onDelete(entryId);
        return;
      }
      setArmed(entryId);
      timers.current.add(setTimeout(() => setArmed(null), DELETE_CONFIRM_MS));
    },
  };
}
