/** Whether a refusal says that the model's template has no place for the system's text, as on many servers of one's own. */
export function refusesSystemText(refusal: string): boolean {
  return /system role|only user and assistant roles/i.test(refusal);
}
