/** The backend's own sentence about a refusal, when it sent one. */
export function serverErrorText(body: string): string | undefined {
  try {
    const text: unknown = JSON.parse(body)?.error;
    return typeof text === "string" && text !== "" ? text : undefined;
  } catch {
    // Not every answer comes from the backend itself.
    return undefined;
  }
}
