const listeners = new Set<() => void>();

/** Registers a listener for waiting writes that the account refuses. Each is told of once. */
export function onRefusedWrite(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function tellRefusedWrite(): void {
  for (const listener of listeners) listener();
}
