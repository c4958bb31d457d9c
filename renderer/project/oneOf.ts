/** Whether a value from outside is one of the allowed ones. */
export function isOneOf<const Value>(allowed: readonly Value[], value: unknown): value is Value {
  return (allowed as readonly unknown[]).includes(value);
}
