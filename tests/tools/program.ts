import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { Browser, Page } from 'playwright-core';
import { connectPlaywright, connectToPage } from './browserSocket';
import type { RemotePage } from './RemotePage';

const mainFile = fileURLToPath(new URL('../../build/main.js', import.meta.url));
const patienceMs = 15_000;

/** Asks again until there is an answer; the last failure is told when there is none. */
export async function eventually<T>(
  what: string,
  ask: () => T | Promise<T>,
  patience = patienceMs,
): Promise<NonNullable<T>> {
  const end = Date.now() + patience;
  let failure: unknown;
  while (Date.now() < end) {
    try {
      const answer = await ask();
      if (answer) return answer as NonNullable<T>;
    } catch (error) {
      failure = error;
    }
    await sleep(50);
  }
  throw new Error(`Waited in vain for ${what}`, { cause: failure });
}

/** A window as the desktop shows it. */
export interface DesktopWindow {
  id: string;
  title: string;
  x: number;
  y: number;
  width: number;
  height: number;
  hasFrame: boolean;
  isOnTop: boolean;
  isFocused: boolean;
  /** What is left of a window that is cut to a shape. */
  seen: { x: number; y: number; width: number; height: number };
}

function run(program: string, ...args: string[]): string {
  // Complaints are part of the error. Many are about a window that has closed in the meantime.
  return execFileSync(program, args, { encoding: 'utf8', stdio: 'pipe' });
}

/**
 * Tells of each window its id and what is known of it, then which one gets the keys (what the window
 * manager calls active may have lost them). All at once, because tests ask again and again, and each
 * start of a program holds them up. A window may have closed since the list was made.
 */
const lookAround = `
  properties='_NET_WM_NAME _NET_FRAME_EXTENTS _NET_WM_STATE'
  for id in $(xprop -root _NET_CLIENT_LIST_STACKING | grep -o '0x[0-9a-f]*'); do
    known=$(xwininfo -shape -stats -id $id && xprop -id $id $properties) && printf '%s\n%s\\0' $id "$known"
  done
  xdotool getwindowfocus || echo 0
`;

function describeWindow(known: string, focused: number): DesktopWindow {
  const id = known.slice(0, known.indexOf('\n'));
  const numberAfter = (label: string) => Number(known.match(`${label}:\\s*(-?\\d+)`)?.[1]);
  const frame = known.match(/^_NET_FRAME_EXTENTS\(CARDINAL\) = (.*)$/m)?.[1] ?? '';
  const place = {
    x: numberAfter('Absolute upper-left X'),
    y: numberAfter('Absolute upper-left Y'),
    width: numberAfter('Width'),
    height: numberAfter('Height'),
  };
  const shape = known.match(/Window shape extents: +(\d+)x(\d+)([+-]\d+)([+-]\d+)/);
  const [width = 0, height = 0, left = 0, top = 0] = shape?.slice(1).map(Number) ?? [];
  return {
    id,
    title: known.match(/^_NET_WM_NAME\(UTF8_STRING\) = "(.*)"$/m)?.[1] ?? '',
    ...place,
    seen: shape ? { x: place.x + left, y: place.y + top, width, height } : place,
    hasFrame: /[1-9]/.test(frame),
    isOnTop: known.includes('_NET_WM_STATE_ABOVE'),
    isFocused: focused === Number(id),
  };
}

/** What the window manager shows, from the lowest to the highest. */
export function desktopWindows(): DesktopWindow[] {
  const windows = run('sh', '-c', lookAround).split('\0');
  const focused = Number(windows.pop());
  return windows.map((known) => describeWindow(known, focused));
}

/** The program has ended while something was still wanted of it; the message is what it said. */
export class ProgramEnded extends Error {}

/** The real program with a home folder of its own. */
export class Program {
  output = '';
  readonly #child: ChildProcess;
  #browser: Browser | undefined;
  /** In the home folder, which only this user can enter. */
  readonly #debugSocket: string;
  readonly #env: NodeJS.ProcessEnv;
  /** Rejects when the program has ended, with what it said. */
  readonly #failure: Promise<never>;
  readonly #command: string[];
  readonly home: string;

  private constructor(home: string, env: Record<string, string>, command: string[]) {
    this.home = home;
    this.#command = command;
    this.#debugSocket = join(home, 'debug');
    this.#env = {
      ...process.env,
      HOME: home,
      XDG_CONFIG_HOME: join(home, '.config'),
      QUILLARY_DEBUG_SOCKET: this.#debugSocket,
      ...env,
    };
    this.#child = this.#spawn();
    for (const stream of [this.#child.stdout!, this.#child.stderr!]) {
      stream.on('data', (data: Buffer) => {
        this.output += data;
      });
    }
    this.#failure = once(this.#child, 'close').then(() => {
      throw new ProgramEnded(this.output.trim());
    });
    this.#failure.catch(() => {});
  }

  /** `command` is what Node.js runs instead of the built program. */
  static async start(
    env: Record<string, string> = {},
    command: string[] = [mainFile],
  ): Promise<Program> {
    const home = await mkdtemp(join(tmpdir(), 'quillary-home-'));
    return new Program(home, env, command);
  }

  #spawn(options: { timeout?: number } = {}): ChildProcess {
    return spawn(process.execPath, this.#command, { env: this.#env, ...options });
  }

  /** Starts it once more, as a user who forgot that it runs; answers how that one ended. */
  async startAgain(): Promise<number | null> {
    const second = this.#spawn({ timeout: patienceMs });
    const [code] = (await once(second, 'exit')) as [number | null];
    return code;
  }

  get pid(): number {
    return this.#child.pid!;
  }

  get exitCode(): number | null {
    return this.#child.exitCode;
  }

  /** A line for each process of this program, the browser's included. Each begins with its id. */
  processes(): string[] {
    return run('ps', '-eo', 'pid,args')
      .split('\n')
      .filter((line) => line.includes(this.home))
      .concat(this.exitCode === null ? [String(this.#child.pid)] : []);
  }

  async connect(windowType: string): Promise<RemotePage> {
    const page = eventually(`the page of ${windowType}`, () =>
      connectToPage(this.#debugSocket, `windowType=${windowType}`),
    );
    return Promise.race([page, this.#failure]);
  }

  /** Runs code in the page of a kind of window and answers what it gives. */
  async inPage<T = unknown>(windowType: string, expression: string): Promise<T> {
    const page = await this.connect(windowType);
    try {
      return await page.evaluate<T>(expression);
    } finally {
      page.close();
    }
  }

  /** The page of a kind of window, for real keys and clicks. */
  async openPage(windowType: string): Promise<Page> {
    await this.inPage(windowType, '0');
    this.#browser ??= await connectPlaywright(this.#debugSocket);
    const pages = this.#browser.contexts().flatMap((context) => context.pages());
    const page = pages.find((each) => each.url().includes(`windowType=${windowType}`))!;
    page.setDefaultTimeout(patienceMs);
    // Without a listener, Playwright would answer for the program whether the window may close.
    page.on('dialog', () => {});
    return page;
  }

  async ended(): Promise<number | null> {
    if (this.exitCode === null) await once(this.#child, 'exit');
    return this.exitCode;
  }

  async stop(): Promise<void> {
    await this.#browser?.close();
    if (this.exitCode === null && this.#child.signalCode === null) {
      this.#child.kill('SIGTERM');
      await Promise.race([once(this.#child, 'exit'), sleep(5000)]);
      this.#child.kill('SIGKILL');
    }
    await rm(this.home, { recursive: true, force: true, maxRetries: 5 });
  }
}
