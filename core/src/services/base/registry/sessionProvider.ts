export interface SessionProvider {
  /** Headers to add to backend requests: the bearer token while a session exists. */
  getRequestHeaders(): Record<string, string>;
  onSessionEstablished(token: string): void | Promise<void>;
  /**
   * The reader signs out. The session still sends what they made last, but the next start of the program must not find
   * it.
   */
  onSessionEnding?(): void;
  onSessionCleared(): void | Promise<void>;
}

let provider: SessionProvider | undefined;

export function setSessionProvider(next: SessionProvider): void {
  provider = next;
}

/** The core's way to the installed provider. A failing provider never fails a request or a sign-in. */
export const sessionProvider = {
  getRequestHeaders(): Record<string, string> {
    try {
      return provider?.getRequestHeaders() ?? {};
    } catch {
      return {};
    }
  },
  /** The header of the current session, which tells it from any other. */
  authorization(): string | undefined {
    return sessionProvider.getRequestHeaders().Authorization;
  },
  async onSessionEstablished(token: string): Promise<void> {
    try {
      await provider?.onSessionEstablished(token);
    } catch {
      // The session itself is valid; what the host does besides is its own affair.
    }
  },
  onSessionEnding(): void {
    try {
      provider?.onSessionEnding?.();
    } catch {
      // A failing host keeps nobody from signing out.
    }
  },
  async onSessionCleared(): Promise<void> {
    try {
      await provider?.onSessionCleared();
    } catch {
      // A failing host keeps nobody from signing out.
    }
  },
};
