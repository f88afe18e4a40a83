const SECRET_FIELDS =
  /([?&#])(?:(?:secret|userId|state|(?:access_|session_?)?token|(?:api[-_]?)?key|password|code)=[^&#\s"'<>\\]*&?)+/gi;

/** Drops the fields of addresses that would let a reader of the log act as someone else, here or at a provider. */
export function withoutSecrets(text: string): string {
  return text.replace(SECRET_FIELDS, (fields, lead: string) => (fields.endsWith("&") ? lead : ""));
}
