/*
 * Leads the application from its settings through its start to its end, and leaves browser,
 * windows and process to the host it is given. Folders and switches must be set before whenReady,
 * which hands them to the host; afterwards their setters throw. An orderly end asks the windows,
 * closes them, runs the cleanup tasks, stops the host and then exits the process. A forced end
 * skips the asking and the tasks.
 */
import type { FileHandle } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import { Emitter } from '../../emitter';
import type { Environment, FolderName, ShellApp, ShellAppEvents, Unsubscribe } from '../../index';
import { takeInstanceLock } from './instanceLock';

/** What the application does with the rest of the layer. */
interface AppHost {
  /** Starts the browser and everything that needs it. */
  start(userDataFolder: string, switches: ReadonlyMap<string, string>): Promise<void>;
  /** Asks every window whether it may close. */
  everyWindowAgrees(): boolean;
  closeWindows(): void;
  /** Ends the browser and every connection; by force when there is no time. */
  stop(options: { force: boolean }): Promise<void>;
  setPageServer(baseUrl: string): void;
  openPageFile(beginning: string, neededBytes?: number): Promise<FileHandle | null>;
  getBrowserPid(): number | null;
  getGpuInfo(): Promise<{ status: Record<string, string>; info: unknown }>;
  blockPowerSave(reason: string): Unsubscribe;
  exitProcess(code: number): void;
}

interface AppDetails {
  name: string;
  version: string;
  isPackaged: boolean;
  folders: Record<FolderName, string>;
  env: Environment;
}

/** How long one task may hold up the end of the program. */
const cleanupLimitMs = 5000;

export class App extends Emitter<ShellAppEvents> implements ShellApp {
  readonly name: string;
  readonly version: string;
  readonly isPackaged: boolean;
  readonly #folders: Record<FolderName, string>;
  readonly #env: Environment;
  readonly #host: AppHost;
  readonly #switches = new Map<string, string>();
  readonly #cleanupTasks = new Set<{ task: () => Promise<void> | void }>();
  #starting: Promise<void> | null = null;
  #isReady = false;
  #isEnding = false;

  constructor({ name, version, isPackaged, folders, env }: AppDetails, host: AppHost) {
    super();
    this.name = name;
    this.version = version;
    this.isPackaged = isPackaged;
    // A copy, so that setFolder doesn't change the caller's object.
    this.#folders = { ...folders };
    this.#env = env;
    this.#host = host;
  }

  isReady = () => this.#isReady;

  whenReady(): Promise<void> {
    // The promise is kept, so callers during and after the start share it and the host starts
    // once. A failed start is kept as well: later calls get the same error until startAgain clears
    // it.
    this.#starting ??= this.#host.start(this.#folders.userData, this.#switches).then(() => {
      this.#isReady = true;
    });
    return this.#starting;
  }

  /**
   * Starts the host anew with the same folders and switches. Nothing is awaited between clearing
   * the promise and whenReady, so no other caller slips in between.
   */
  async startAgain(): Promise<void> {
    this.#isReady = false;
    this.#starting = null;
    await this.whenReady();
  }

  /** True once every window has agreed to close. */
  isEnding = () => this.#isEnding;

  setPageServer(baseUrl: string): void {
    this.#host.setPageServer(baseUrl);
  }

  onQuitCleanup(task: () => Promise<void> | void): Unsubscribe {
    // The wrapping object makes each registration distinct: a function added twice runs twice, and
    // each unsubscribing removes its own entry.
    const entry = { task };
    this.#cleanupTasks.add(entry);
    return () => {
      this.#cleanupTasks.delete(entry);
    };
  }

  quit(code = 0): void {
    if (this.#isEnding) return;
    this.emit('before-quit');
    if (!this.#host.everyWindowAgrees()) return;
    // Set only after every window has agreed, so a refused quit can be tried again. It comes
    // before "will-quit", so that a listener calling quit doesn't start a second end.
    this.#isEnding = true;
    this.emit('will-quit');
    this.#host.closeWindows();
    void this.#end(code);
  }

  exit(code: number): void {
    this.#isEnding = true;
    // Not awaited: the exit is requested before anything asynchronous in it can finish.
    void this.#host.stop({ force: true });
    this.#host.exitProcess(code);
  }

  requestSingleInstanceLock(): Promise<boolean> {
    // Passed as a function, so that the lock can learn the state of a later moment, not that of
    // its taking.
    return takeInstanceLock(this.#folders.userData, this.#env, {
      isEnding: this.isEnding,
      onSecondInstance: () => this.emit('second-instance'),
    });
  }

  getFolder(name: FolderName): string {
    return this.#folders[name];
  }

  setFolder(name: 'userData', path: string): void {
    this.#assertNotStarted('setFolder');
    this.#folders[name] = path;
  }

  appendSwitch(name: string, value = ''): void {
    this.#assertNotStarted('appendSwitch');
    this.#switches.set(name, value);
  }

  openPageFile = (beginning: string, neededBytes?: number): Promise<FileHandle | null> =>
    this.#host.openPageFile(beginning, neededBytes);

  getWindowProcessId = () => this.#host.getBrowserPid();

  async getGpuFeatureStatus(): Promise<Record<string, string>> {
    return (await this.#host.getGpuInfo()).status;
  }

  async getGpuInfo(): Promise<unknown> {
    return (await this.#host.getGpuInfo()).info;
  }

  blockPowerSave(reason: string): Unsubscribe {
    return this.#host.blockPowerSave(reason);
  }

  /** Only Windows groups windows by such an id. */
  setUserModelId(): void {}

  /** Only macOS has a dock. */
  async setDockIcon(): Promise<void> {}

  async #end(code: number): Promise<void> {
    // The tasks run side by side, so three that hang delay the end by 5 seconds, not 15. Failures
    // are caught one by one; otherwise a single one would keep the host from being stopped.
    await Promise.all(
      [...this.#cleanupTasks].map(async ({ task }) => {
        // An unreferenced timer doesn't keep the process alive once its task is done.
        const limit = sleep(cleanupLimitMs, undefined, { ref: false });
        try {
          // The limit ends the waiting, not the task, which may still be running when the host
          // stops.
          await Promise.race([task(), limit]);
        } catch (error) {
          console.error('Cleaning up before the end failed:', error);
        }
      }),
    );
    await this.#host.stop({ force: false });
    this.#host.exitProcess(code);
  }

  #assertNotStarted(method: string): void {
    // Tests the promise, not readiness: the host already has the settings while it is starting.
    if (this.#starting) throw new Error(`${method} only works before the application is ready`);
  }
}
