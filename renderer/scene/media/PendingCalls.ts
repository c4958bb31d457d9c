/**
 * Calls to another thread that wait for their answers. Each answer names its call by number: answers
 * can come in another order than the calls.
 */
export class PendingCalls {
  private readonly calls = new Map<
    number,
    { resolve(result: unknown): void; reject(error: Error): void }
  >();
  private lastId = 0;

  add<Result = void>(): { id: number; answered: Promise<Result> } {
    const id = ++this.lastId;
    const answered = new Promise<Result>((resolve, reject) => {
      this.calls.set(id, { resolve: resolve as (result: unknown) => void, reject });
    });
    return { id, answered };
  }

  resolve(id: number, result?: unknown): void {
    this.take(id)?.resolve(result);
  }

  reject(id: number, reason: Error): void {
    this.take(id)?.reject(reason);
  }

  rejectAll(reason: Error): void {
    for (const { reject } of this.calls.values()) reject(reason);
    this.calls.clear();
  }

  private take(id: number) {
    const call = this.calls.get(id);
    this.calls.delete(id);
    return call;
  }
}
