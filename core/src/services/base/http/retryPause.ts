/** The pause before the second attempt; each further one is longer by as much again. Tests shorten it. */
export const retryPause = { ms: 200 };
