/** The backend answered, but with a refusal or a failure. */
export class HttpError extends Error {
  override readonly name = "HttpError";
  readonly status: number;
  readonly body: string;

  constructor(status: number, body: string, path: string) {
    super(`HTTP ${status} from ${path}`);
    this.status = status;
    this.body = body;
  }
}

/** The status that the backend answered with; 0 for a failure without an answer. */
export function httpStatusOf(error: unknown): number {
  return error instanceof HttpError ? error.status : 0;
}
