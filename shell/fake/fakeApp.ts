/*
 * Keeps an application's state in plain fields and ends no process: `exit` only notes a code.
 * Events go out through the inherited `emit`, and the windows are asked for anew whenever they are
 * needed, so the list may change after construction. Folders and switches can be set only until
 * `becomeReady`; a quit passes through events, windows and clean-up tasks before it reaches
 * `exit`.
 */
import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { Emitter } from '../emitter';
import type { FolderName, ShellApp, ShellAppEvents } from '../index';
import type { FakeWindow } from './fakeWindow';

export class FakeApp extends Emitter<ShellAppEvents> implements ShellApp {
  readonly name = 'Quillary';
  readonly version = '0.1.0';
  isPackaged = false;
  readonly switches = new Map<string, string>();
  /** How the process ended; null while it runs. */
  exitCode: number | null = null;
  /** What `requestSingleInstanceLock` answers. */
  hasInstanceLock = true;
  gpuFeatureStatus: Record<string, string> = {};
  gpuInfo: unknown = {};
  powerSaveBlockers: string[] = [];
  userModelId: string | null = null;
  pageServer: string | null = null;
  dockIcon: string | null = null;
  /** Settles when the clean-up of a quit has ended. */
  cleanup: Promise<void> = Promise.resolve();
  isQuitting = false;
  #isReady: boolean;
  /**
   * Has to stay above `#ready`, whose executor runs at once and puts the real function here.
   */
  #resolveReady = () => {};
  readonly #ready = new Promise<void>((resolve) => {
    this.#resolveReady = resolve;
  });
  readonly #cleanupTasks = new Set<() => Promise<void> | void>();
  readonly #folders: Record<FolderName, string>;
  readonly #windows: () => FakeWindow[];

  constructor(folders: Record<FolderName, string>, isReady: boolean, windows: () => FakeWindow[]) {
    super();
    // A copy, so `setFolder` doesn't change the caller's object.
    this.#folders = { ...folders };
    this.#isReady = isReady;
    this.#windows = windows;
    if (isReady) this.#resolveReady();
  }

  whenReady = () => this.#ready;
  isReady = () => this.#isReady;
  hasBrowser = true;

  /** Paths, by what the files begin with. */
  readonly pageFiles = new Map<string, string>();
  openPageFile = async (beginning: string) => {
    const path = this.pageFiles.get(beginning);
    return path === undefined ? null : open(path);
  };

  startAgain = async () => {
    this.hasBrowser = true;
  };

  /** Ends the browser unexpectedly, and every window with it. */
  loseBrowser() {
    // Set before the event, so its listeners already get null from `getWindowProcessId`, while the
    // windows still exist.
    this.hasBrowser = false;
    this.emit('browser-lost');
    for (const window of this.#windows()) window.destroy();
  }

  becomeReady() {
    this.#isReady = true;
    this.#resolveReady();
  }

  setPageServer(baseUrl: string) {
    this.pageServer = baseUrl;
  }

  onQuitCleanup(task: () => Promise<void> | void) {
    this.#cleanupTasks.add(task);
    return () => this.#cleanupTasks.delete(task);
  }

  /**
   * Does nothing once a quit is under way or the process has ended. The first window that refuses
   * stops it after 'before-quit', with nothing changed, so a later call can try again.
   */
  quit(code = 0) {
    if (this.exitCode !== null || this.isQuitting) return;
    this.emit('before-quit');
    if (!this.#windows().every((window) => window.agreesToClose())) return;
    this.isQuitting = true;
    this.emit('will-quit');
    for (const window of this.#windows()) window.destroy();
    // The async wrapper turns a task that throws at once into a rejection, and `allSettled` waits
    // for the others regardless, so a failing task can't keep `exit` from being reached.
    this.cleanup = Promise.allSettled([...this.#cleanupTasks].map(async (task) => task())).then(
      () => this.exit(code),
    );
  }

  exit(code: number) {
    // The first code stays: after `exit(1)` during the clean-up, the quit's own `exit(0)` changes
    // nothing.
    this.exitCode ??= code;
  }

  async requestSingleInstanceLock() {
    return this.hasInstanceLock;
  }

  getFolder(name: FolderName) {
    return this.#folders[name];
  }

  setFolder(name: 'userData', path: string) {
    this.#assertNotReady('setFolder');
    this.#folders[name] = path;
  }

  appendSwitch(name: string, value = '') {
    this.#assertNotReady('appendSwitch');
    this.switches.set(name, value);
  }

  getWindowProcessId = () => (this.hasBrowser ? 4711 : null);
  getGpuFeatureStatus = async () => this.gpuFeatureStatus;
  getGpuInfo = async () => this.gpuInfo;

  blockPowerSave(reason: string) {
    this.powerSaveBlockers = [...this.powerSaveBlockers, reason];
    let isBlocking = true;
    // Each call takes back one entry, once. With ['export', 'export'] the first release leaves
    // ['export']; without the flag, calling it again would remove the other's entry, and with none
    // left to find, the index -1 would cut off the last one of another reason.
    return () => {
      if (!isBlocking) return;
      isBlocking = false;
      this.powerSaveBlockers = this.powerSaveBlockers.toSpliced(
        this.powerSaveBlockers.indexOf(reason),
        1,
      );
    };
  }

  setUserModelId(id: string) {
    this.userModelId = id;
  }

  async setDockIcon(imagePath: string) {
    this.dockIcon = imagePath;
  }

  #assertNotReady(method: string) {
    if (this.#isReady) throw new Error(`${method} only works before the application is ready`);
  }
}

/**
 * Only joins paths; none of these folders is created here.
 */
export function foldersUnder(root: string): Record<FolderName, string> {
  return {
    userData: join(root, 'user-data'),
    appData: join(root, 'app-data'),
    temp: join(root, 'temp'),
    lastingTemp: join(root, 'lasting-temp'),
    downloads: join(root, 'downloads'),
    documents: join(root, 'documents'),
    resources: join(root, 'resources'),
    application: join(root, 'application'),
  };
}
