/**
 * The system's clock can be corrected at any moment, and goes on while the computer sleeps. What is
 * measured therefore goes by `performance.now()`; pages and main process tell each other moments by
 * `Date.now()`, because each has a zero of its own.
 */
export const toMonotonicMs = (epochMs: number) => performance.now() - (Date.now() - epochMs);

export const toEpochMs = (monotonicMs: number) => Date.now() - (performance.now() - monotonicMs);
