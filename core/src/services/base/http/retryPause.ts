/** Before the second attempt, and as much again before each further one. Tests shorten it. */
export const retryPause = { ms: 200 };
