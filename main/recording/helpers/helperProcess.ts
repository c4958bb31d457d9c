import { spawn } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';

interface HelperEnd {
  /** Null when it was killed, or couldn't be started. */
  code: number | null;
}

/** A program that works beside this one and is told what to do, a line for each command. */
export interface HelperProcess {
  /** All that it has printed. */
  readonly output: string;
  /** Settles when it has ended and everything it printed has arrived; never rejects. */
  readonly ended: Promise<HelperEnd>;
  /** Does nothing when the program has ended. */
  tell(command: string): void;
  /** Called with what it prints on its standard output, as it comes. */
  onOutput(listener: (text: string) => void): () => void;
  kill(): void;
}

export type StartHelper = (
  program: string,
  args: readonly string[],
  options?: { folder?: string },
) => HelperProcess;

export const startHelper: StartHelper = (program, args, { folder } = {}) => {
  const child = spawn(program, args, {
    cwd: folder,
    stdio: ['pipe', 'pipe', 'pipe'],
    windowsHide: true,
  });
  const listeners = new Set<(text: string) => void>();
  let output = '';
  child.stdout.setEncoding('utf8').on('data', (text: string) => {
    output += text;
    for (const listener of [...listeners]) listener(text);
  });
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    output += text;
  });
  // A command may come after the program has closed its input. How the program ends is reported
  // elsewhere.
  child.stdin.on('error', () => {});

  const ended = new Promise<HelperEnd>((resolve) => {
    child.once('error', (error) => {
      output += `${error.message}\n`;
      resolve({ code: null });
    });
    child.once('close', (code) => resolve({ code }));
  });
  return {
    get output() {
      return output;
    },
    ended,
    tell: (command) => void child.stdin.write(`${command}\n`),
    onOutput(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    kill: () => void child.kill('SIGKILL'),
  };
};

interface AwaitedText {
  text: string;
  limitMs: number;
  timedOut: string;
  exited(code: number | 'unknown'): string;
}

/** Settles as soon as the helper prints the text; rejects with the reason when it won't any more. */
export function waitForText(
  helper: HelperProcess,
  { text, limitMs, timedOut, exited }: AwaitedText,
): Promise<void> {
  return new Promise((resolve, reject) => {
    let heard = '';
    const settle = (end: () => void) => {
      clearTimeout(timer);
      stopListening();
      end();
    };
    const stopListening = helper.onOutput((news) => {
      heard += news;
      if (heard.includes(text)) settle(resolve);
    });
    const timer = setTimeout(() => settle(() => reject(new Error(timedOut))), limitMs);
    helper.ended.then(({ code }) => settle(() => reject(new Error(exited(code ?? 'unknown')))));
  });
}

const killMs = 2000;

/** Null when it took longer than that and had to be killed. */
export async function waitForEnd(
  { ended, kill }: Pick<HelperProcess, 'ended' | 'kill'>,
  limitMs: number,
): Promise<HelperEnd | null> {
  const within = (ms: number) => Promise.race([ended, sleep(ms, null, { ref: false })]);
  const end = await within(limitMs);
  if (end) return end;
  kill();
  // Its files may be locked until it has really ended.
  await within(killMs);
  return null;
}
