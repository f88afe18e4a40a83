/** Counts attempts per key (an e-mail address) within a span of time. */
export class AttemptLimit {
  readonly #max: number;
  readonly #spanMs: number;
  readonly #counts = new Map<string, { count: number; endsAt: number }>();

  constructor(max: number, spanMs: number) {
    this.#max = max;
    this.#spanMs = spanMs;
  }

  /**
   * Whether one more attempt is allowed. It is counted before its outcome is known, so that parallel attempts can't get
   * round the limit.
   */
  admits(key: string): boolean {
    const now = Date.now();
    for (const [known, { endsAt }] of this.#counts) if (endsAt <= now) this.#counts.delete(known);
    const attempts = this.#counts.get(key) ?? { count: 0, endsAt: now + this.#spanMs };
    attempts.count++;
    this.#counts.set(key, attempts);
    return attempts.count <= this.#max;
  }

  forget(key: string): void {
    this.#counts.delete(key);
  }
}
