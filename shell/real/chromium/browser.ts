import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { readlink } from 'node:fs/promises';
import { connect } from 'node:net';
import { hostname } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import { type Environment, OtherSessionError, type Size, StartError } from '../../index';
import { Protocol } from './protocol';
import { type BrowserSettings, browserArguments, commonArguments } from './switches';

/** The browser of a run that has just ended may hold the profile for so long. */
const heldLimitMs = 4000;
const retryMs = 250;
/** On a slow machine the first start of all takes long. */
const answerLimitMs = 20_000;
const closeLimitMs = 3000;

/** The running browser, to which every window of the program belongs. */
export class Browser {
  readonly pid: number;
  readonly ended: Promise<void>;
  /** The end of what it wrote on its standard error. */
  lastWords = '';
  #isEnding = false;

  private constructor(
    readonly protocol: Protocol,
    private readonly child: ChildProcess,
    private readonly program: string,
    private readonly settings: BrowserSettings,
  ) {
    this.pid = child.pid!;
    this.ended = new Promise((resolve) => child.once('exit', () => resolve()));
    child.stderr?.on('data', (data: Buffer) => {
      this.lastWords = (this.lastWords + data).slice(-1000);
    });
  }

  get profileFolder() {
    return this.settings.profileFolder;
  }

  /** `greet` is the first that the browser hears, and shows that it lives. */
  static async start(
    program: string,
    settings: BrowserSettings,
    env: Environment,
    greet: (browser: Browser) => Promise<void>,
  ): Promise<Browser> {
    const startedAt = performance.now();
    for (;;) {
      const browser = Browser.launch(program, settings, env);
      try {
        await Promise.race([greet(browser), browser.giveUp()]);
        return browser;
      } catch (error) {
        browser.kill();
        if (performance.now() - startedAt > heldLimitMs) {
          const other = await findOtherInstance(settings.profileFolder, browser.pid);
          if (other) throw other;
          const said = browser.lastWords.trim().split('\n').at(-1);
          throw new StartError(`${program} doesn’t start. ${said}`, { cause: error });
        }
        await sleep(retryMs);
      }
    }
  }

  private async giveUp(): Promise<never> {
    await sleep(answerLimitMs, undefined, { ref: false });
    throw new Error('The browser doesn’t answer');
  }

  private static launch(program: string, settings: BrowserSettings, env: Environment): Browser {
    const child = spawn(program, browserArguments(settings), {
      env,
      // Ctrl+C in a terminal reaches the whole group; the program itself decides when this ends.
      detached: true,
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    });
    child.on('error', () => {});
    const [, , , output, input] = child.stdio;
    return new Browser(
      new Protocol(output as Writable, input as Readable),
      child,
      program,
      settings,
    );
  }

  /**
   * Opens a window without tabs or address bar. Starting the program a second time would do it
   * too: that process hands its arguments to the running one and ends. Doing the same directly
   * takes a tenth of the time.
   */
  async openWindow(url: string): Promise<void> {
    const { profileFolder } = this;
    const args = [...commonArguments(this.settings), `--app=${url}`];
    try {
      await handOver(join(profileFolder, 'SingletonSocket'), [this.program, ...args]);
    } catch {
      if (this.#isEnding) return;
      const messenger = spawn(this.program, [`--user-data-dir=${profileFolder}`, ...args], {
        stdio: 'ignore',
      });
      messenger.on('error', () => {});
      // Without a browser to talk to it would become one, which nobody can reach, and keep the profile.
      void this.ended.then(() => messenger.kill());
    }
  }

  /** The same in a run without a display. */
  async openHeadless(url: string, { width, height }: Size): Promise<void> {
    await this.protocol.browser.send('Target.createTarget', {
      url,
      width,
      height,
      newWindow: true,
    });
  }

  /** Ends the browser; by force when it doesn't go by itself. */
  async close(): Promise<void> {
    this.#isEnding = true;
    this.protocol.browser.tell('Browser.close');
    await Promise.race([this.ended, sleep(closeLimitMs, undefined, { ref: false })]);
    this.kill();
  }

  kill(): void {
    this.#isEnding = true;
    if (this.child.exitCode === null && this.child.signalCode === null) this.child.kill('SIGKILL');
  }
}

/**
 * Tells of an instance that holds the profile although nothing kept this one from starting: it has another
 * runtime folder, or runs on another computer.
 */
async function findOtherInstance(profileFolder: string, ownPid: number) {
  const lock = join(profileFolder, 'SingletonLock');
  const [, computer, pid] = /^(.+)-(\d+)$/.exec(await readlink(lock).catch(() => '')) ?? [];
  if (!pid || Number(pid) === ownPid) return null;
  if (computer !== hostname()) {
    return new StartError(
      `Quillary is running on “${computer}” with the same home folder. Quit it there first. If it isn’t running there, delete ${lock}`,
    );
  }
  return existsSync(`/proc/${pid}`) ? new OtherSessionError() : null;
}

async function handOver(socketLink: string, args: string[]): Promise<void> {
  const socket = connect(await readlink(socketLink));
  // Some versions read until the end before they act.
  socket.end(['START', process.cwd(), ...args].join('\0'));
  const answer = await text(socket);
  if (!answer.startsWith('ACK')) throw new Error(`The browser answered "${answer}"`);
}
