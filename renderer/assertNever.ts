/** Ends a `switch` over a state with names: a new one that it doesn't know doesn't compile. */
export function assertNever(value: never): never {
  throw new Error(`Unexpected value: ${JSON.stringify(value)}`);
}
