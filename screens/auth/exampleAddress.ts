/** Stands in empty e-mail fields. The domain is reserved for examples. */
export const EXAMPLE_ADDRESS = "reader@example.com";
