interface Closable {
  cancel(): void;
}

interface Ready<Opened> {
  choice: string;
  opening: Promise<Opened | null>;
}

/** What takes its time to open, opened ahead, and anew for as long as the user changes his choice. */
export function keepReady<Opened extends Closable>() {
  let current: Ready<Opened> | null = null;

  async function closeOnceOpen({ opening }: Ready<Opened>): Promise<void> {
    const opened = await opening.catch(() => null);
    opened?.cancel();
  }

  return {
    /** `choice` names what `open` opens. */
    want(choice: string, open: () => Promise<Opened | null>): void {
      const old = current;
      if (old?.choice === choice) return;
      const openNext = async () => {
        // A device often can't be opened twice.
        if (old) await closeOnceOpen(old);
        return current === next ? open() : null;
      };
      const next: Ready<Opened> = { choice, opening: Promise.resolve().then(openNext) };
      // A failure is told by `take`.
      next.opening.catch(() => {});
      current = next;
    },
    /** From then on it is the caller's to close. */
    async take(): Promise<Opened | null> {
      for (;;) {
        const taken = current;
        const opened = await taken?.opening.catch((error) => {
          if (current === taken) throw error;
        });
        if (current !== taken) continue;
        current = null;
        return opened ?? null;
      }
    },
    cancel(): void {
      if (current) void closeOnceOpen(current);
      current = null;
    },
  };
}
