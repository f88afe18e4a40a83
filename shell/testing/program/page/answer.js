/**
 * The worker imports this, so its message shows that module imports work.
 */
export const answer = 42;
