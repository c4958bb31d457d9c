/** Whether a call to the system has failed for one of these reasons, such as "ENOENT". */
export function hasErrorCode(error: unknown, ...codes: string[]): boolean {
  return codes.includes((error as NodeJS.ErrnoException).code ?? '');
}
