const TIME = new Intl.DateTimeFormat("en-GB", { hour: "2-digit", minute: "2-digit" });

/** Hours and minutes of the reader's clock. */
export function noteTime(createdAt: string): string {
  return TIME.format(new Date(createdAt));
}
