const LONGEST_THING = 60;

/** Names a button of a list for those who hear it, so that it can be told from those of the other items. */
export function actionLabel(action: string, thing = ""): string {
  return thing ? `${action}: ${thing.slice(0, LONGEST_THING)}` : action;
}
