/*
 * Wraps an operation so that it runs first and its event is tracked afterwards, with `when`
 * deciding whether and `props` supplying the properties. The event type is checked against the
 * registry while wrapping, so a missing entry shows before the operation ever runs. If the
 * operation throws or rejects, nothing is tracked and the caller gets the error.
 */
import { clientLogger } from "../logging/clientLogger.ts";
import { analytics } from "./analytics.ts";
import type { AnalyticsProperties } from "./analyticsClient.ts";
import { type AnalyticsType, analyticsRegistry } from "./analyticsRegistry.ts";

export interface TrackEventOptions<Args extends unknown[], Answer> {
  when?: (args: Args, answer: Answer) => boolean;
  props?: (args: Args, answer: Answer) => AnalyticsProperties;
}

/**
 * Wraps an operation so that its event is tracked once it has completed:
 * `trackEvent(NoteCreate, { when: (_args, note: Note | null) => note !== null })(createNote)`.
 */
export function trackEvent<Args extends unknown[], Answer>(
  type: AnalyticsType,
  options: TrackEventOptions<Args, Answer> = {},
) {
  if (!analyticsRegistry.has(type)) {
    throw new Error(`AnalyticsType '${type.name}' not registered — add it to analyticsEvents`);
  }

  const fire = (args: Args, answer: Answer) => {
    let properties: AnalyticsProperties | undefined;
    try {
      if (options.when && !options.when(args, answer)) return;
      properties = options.props?.(args, answer);
    } catch (err) {
      // A throwing option costs the event, but the operation's result still reaches the caller.
      clientLogger.report.warn("[analytics] decorator options threw", err, { event: type.name });
      return;
    }
    analytics.track(type, properties);
  };

  return <A extends Args, Result extends Answer | Promise<Answer>>(operation: (...args: A) => Result) =>
    (...args: A): Result => {
      const result = operation(...args);
      // A synchronous operation stays synchronous: its result is returned directly, not in a
      // promise.
      if (!(result instanceof Promise)) {
        fire(args, result as Answer);
        return result;
      }
      return result.then((answer: Answer) => {
        fire(args, answer);
        return answer;
      }) as Result;
    };
}
