/**
 * One kind of write that waits for the backend. Domain, op and payload are a stored format: a later version of the
 * program sends what this one left.
 */
export interface QueuedWrite<Payload extends object> {
  domain: string;
  op: string;
  /** The record that it changes. Later writes to a record never overtake earlier ones. */
  table: string;
  rowId(payload: Payload): string;
  /** Another record that the backend has to know first. */
  waitsFor?(payload: Payload): string | undefined;
  /** Lets the backend know, and the mirror what came of it. */
  send(payload: Payload): Promise<void>;
}

/** Names a kind among all others. */
export function writeKey({ domain, op }: Pick<QueuedWrite<object>, "domain" | "op">): string {
  return `${domain}:${op}`;
}
