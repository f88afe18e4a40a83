/**
 * Isolates the page from others, for only then may the recognition of scanned pages use several threads. Pictures and
 * scripts from outside load as before, but without cookies, which none of them needs.
 */
export const ISOLATION = {
  "Cross-Origin-Opener-Policy": "same-origin",
  "Cross-Origin-Embedder-Policy": "credentialless",
};
