const SECRET_PARAMETERS = /([?&#](?:secret|userId|state|token|code|key|api[-_]?key|access_token)=)[^&#]*/gi;

/** An address as it may stand in a log: without the values that open an account. */
export function redactUrl(url: string): string {
  return url.replace(SECRET_PARAMETERS, "$1…");
}
