import { httpStatusOf } from "#core/base/http/HttpError.ts";

const MOST_ROUNDS = 5;

/**
 * Runs `send`, which reads the latest version of a record and changes it, and runs it again if another computer has
 * changed the record in the same moment.
 */
export async function onLatest(send: () => Promise<void>): Promise<void> {
  for (let round = 1; ; round++) {
    try {
      return await send();
    } catch (error) {
      if (httpStatusOf(error) !== 412 || round === MOST_ROUNDS) throw error;
    }
  }
}
