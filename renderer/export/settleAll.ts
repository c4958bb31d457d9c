/**
 * Like `Promise.all`, but a failure is reported only when everything has settled: something that
 * opened later could not be closed.
 */
export async function settleAll<const Work extends readonly unknown[]>(work: Work) {
  await Promise.allSettled(work);
  return Promise.all(work);
}
