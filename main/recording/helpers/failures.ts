/** A reply that says what has failed, and why. */
export const failure = (message: string, error?: unknown) => ({
  success: false as const,
  message,
  ...(error !== undefined && { error: String(error) }),
});
