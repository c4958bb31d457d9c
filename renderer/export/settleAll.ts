/**
 * Like `Promise.all`, but a failure waits until nothing is under way any more: whatever opened later could
 * not be closed.
 */
export async function settleAll<const Work extends readonly unknown[]>(work: Work) {
  await Promise.allSettled(work);
  return Promise.all(work);
}
