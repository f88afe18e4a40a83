/**
 * One kind of write that waits for the backend. Domain, op and payload are a stored format: a later version of the
 * program sends what this one left.
 */
export interface QueuedWrite<Payload extends object> {
  domain: string;
  op: string;
  /** The record that the write changes. Later writes to a record never overtake earlier ones. */
  table: string;
  rowId(payload: Payload): string;
  /** The id of another record that the backend has to know first. */
  waitsFor?(payload: Payload): string | undefined;
  /**
   * Sends the write to the backend, and notes in the mirror what came of it. With `keep` it can leave something in the
   * payload for the next try, in case no answer comes.
   */
  send(payload: Payload, keep: (fields: Partial<Payload>) => Promise<void>): Promise<void>;
}

/** The name of a kind of write, which no other kind has. */
export function writeKey({ domain, op }: Pick<QueuedWrite<object>, "domain" | "op">): string {
  return `${domain}:${op}`;
}
