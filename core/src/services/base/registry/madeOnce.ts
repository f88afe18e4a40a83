/** Makes something for the first who asks, and keeps it for the others. What has failed is made anew for the next one. */
export function madeOnce<Made>(make: () => Promise<Made>): () => Promise<Made> {
  let made: Promise<Made> | undefined;
  return () => {
    if (made) return made;
    const making = make();
    making.catch(() => {
      made = undefined;
    });
    made = making;
    return making;
  };
}
