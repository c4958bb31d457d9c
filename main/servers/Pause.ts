/** Lets work wait that would disturb the user at the moment. */
export class Pause {
  private end: (() => void) | null = null;
  private ended = Promise.resolve();

  set(isOn: boolean): void {
    if (isOn) {
      this.end ??= this.begin();
      return;
    }
    this.end?.();
    this.end = null;
  }

  /** Settles at once while there is none. */
  whenOver(): Promise<void> {
    return this.ended;
  }

  private begin(): () => void {
    let end = () => {};
    this.ended = new Promise((resolve) => (end = resolve));
    return end;
  }
}
