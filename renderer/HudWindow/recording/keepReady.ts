interface Closable {
  cancel(): void;
}

interface Ready<Opened> {
  choice: string;
  opening: Promise<Opened | null>;
}

/** Opens a device ahead, because that takes a while, and opens another one when the user's choice changes. */
export function keepReady<Opened extends Closable>() {
  let current: Ready<Opened> | null = null;
  let isTaken = false;
  let tellFailure = (_error: unknown) => {};
  const failure = new Promise<never>((_, reject) => {
    tellFailure = reject;
  });
  failure.catch(() => {});

  async function closeOnceOpen({ opening }: Ready<Opened>): Promise<void> {
    const opened = await opening.catch(() => null);
    opened?.cancel();
  }

  return {
    /** Rejects as soon as what is wanted can't be opened, which `take` reports as well. */
    failure,
    /** `choice` names what `open` opens. */
    want(choice: string, open: () => Promise<Opened | null>): void {
      const old = current;
      // Nobody would close what is opened after `take`.
      if (isTaken || old?.choice === choice) return;
      const openNext = async () => {
        // A device often can't be opened twice.
        if (old) await closeOnceOpen(old);
        return current === next ? open() : null;
      };
      const next: Ready<Opened> = { choice, opening: Promise.resolve().then(openNext) };
      next.opening.catch((error) => {
        if (current === next) tellFailure(error);
      });
      current = next;
    },
    /** Answers what was opened, which the caller has to close. Later choices change nothing. */
    async take(): Promise<Opened | null> {
      for (;;) {
        const taken = current;
        const opened = await taken?.opening.catch((error) => {
          if (current === taken) throw error;
        });
        if (current !== taken) continue;
        current = null;
        isTaken = true;
        return opened ?? null;
      }
    },
    cancel(): void {
      if (current) void closeOnceOpen(current);
      current = null;
    },
  };
}
