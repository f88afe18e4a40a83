import { useRef, useState } from "react";

/** What a form shows about its request: at most one at a time, however often Enter is pressed. */
export function useFormRequest() {
  const [error, setError] = useState<string | null>(null);
  const [loading, setLoading] = useState(false);
  const underWay = useRef(false);

  /** The operation answers the text to show, or null; `onSuccess` runs after a null. */
  async function send(operation: () => Promise<string | null>, onSuccess?: () => void): Promise<void> {
    if (underWay.current) return;
    underWay.current = true;
    setError(null);
    setLoading(true);
    try {
      const message = await operation();
      setError(message);
      if (message === null) onSuccess?.();
    } finally {
      underWay.current = false;
      setLoading(false);
    }
  }

  return { error, loading, send, setError };
}
