/**
 * For a promise that the caller keeps and awaits only later, where its failure is handled. Without this,
 * one that fails before then is reported as a failure that nobody handles.
 */
export function awaitedLater<Result>(promise: Promise<Result>): Promise<Result> {
  promise.catch(() => {});
  return promise;
}
