let source: string | null = null;

/** Names the kind of host the core runs in; the backend hears it with every request. */
export function setSource(id: string): void {
  source = id;
}

export function getSource(): string | null {
  return source;
}
