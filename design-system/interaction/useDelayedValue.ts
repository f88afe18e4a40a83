import { useEffect, useState } from "react";

/** Holds a value back for a while; null shows at once. */
export function useDelayedValue<T>(input: T | null, delayMs: number): { value: T | null; pending: boolean } {
  const [value, setValue] = useState<T | null>(null);
  useEffect(() => {
    const timer = setTimeout(() => setValue(input), input === null ? 0 : delayMs);
    return () => clearTimeout(timer);
  }, [input, delayMs]);
  return { value, pending: input !== null && input !== value };
}
