import type { ProtocolSession } from '../../shell/real/chromium/protocol';

/** A page of the program, spoken to directly: nothing watches it and keeps what it loads. */
export class RemotePage {
  constructor(
    private readonly session: ProtocolSession,
    readonly close: () => void,
  ) {}

  send<T>(method: string, params: object = {}): Promise<T> {
    return this.session.send<T>(method, params);
  }

  /** Runs code in the page and answers what it gives. */
  async evaluate<T = unknown>(expression: string): Promise<T> {
    const params = { expression, awaitPromise: true, returnByValue: true, userGesture: true };
    const { result, exceptionDetails } = await this.send<{
      result: { value: T };
      exceptionDetails?: { exception: { description: string } };
    }>('Runtime.evaluate', params);
    if (exceptionDetails) throw new Error(exceptionDetails.exception.description);
    return result.value;
  }
}
