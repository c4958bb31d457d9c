/*
 * Puts the single fakes together into one shell for a test. `createFakeShell` makes the folders on
 * disk, then the windows and the app, which need each other, and adds the remaining fakes with
 * their starting state. Closed windows are reported back here and turned into the app's events. It
 * must run while a test or its `beforeEach` does, because the removal of the folders is registered
 * with that test.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { Display, Environment, FolderName, Platform, Shell } from '../index';
import { FakeApp, foldersUnder } from './fakeApp';
import { FakeChannels } from './fakeChannels';
import { FakeDialogs } from './fakeDialogs';
import { FakeMenu, FakeTray } from './fakeMenus';
import { FakePointer, FakeScreens, fullHdDisplay } from './fakeScreens';
import {
  FakeCapture,
  FakeLinks,
  FakeNotifications,
  FakePermissions,
  FakeSecrets,
} from './fakeServices';
import { FakeWindows } from './fakeWindows';

export type { FakeTrayIcon } from './fakeMenus';
export { fullHdDisplay } from './fakeScreens';
export type { FakePage, FakeWindow } from './fakeWindow';

export interface FakeShellOptions {
  /**
   * 'linux' unless given. It is only reported as `platform`; no fake is handed it here.
   */
  platform?: Platform;
  release?: string;
  env?: Environment;
  /** Instead of folders in a temporary one that goes with the test. */
  folders?: Partial<Record<FolderName, string>>;
  /** False until the test calls `app.becomeReady()`. */
  isReady?: boolean;
  isPackaged?: boolean;
  /** The first one is the primary. */
  displays?: Display[];
}

/**
 * A desktop without a screen: it does what it is told and remembers it. Create it in a test or in
 * `beforeEach`.
 */
export interface FakeShell extends Shell {
  /**
   * Each field is narrowed to its fake, so tests reach members such as `windows.created` without a
   * cast.
   */
  readonly app: FakeApp;
  readonly windows: FakeWindows;
  readonly channels: FakeChannels;
  readonly permissions: FakePermissions;
  readonly screens: FakeScreens;
  readonly pointer: FakePointer;
  readonly capture: FakeCapture;
  readonly dialogs: FakeDialogs;
  readonly menu: FakeMenu;
  readonly tray: FakeTray;
  readonly notifications: FakeNotifications;
  readonly links: FakeLinks;
  readonly secrets: FakeSecrets;
}

function createFolders(given: FakeShellOptions['folders']): Record<FolderName, string> {
  // The random ending of the name keeps tests that run side by side out of each other's folders.
  const root = mkdtempSync(join(tmpdir(), 'quillary-test-'));
  onTestFinished(() => rmSync(root, { recursive: true, force: true }));
  const folders = foldersUnder(root);
  // Not recursive, so a parent folder must already exist when its child's turn comes.
  for (const folder of Object.values(folders)) mkdirSync(folder);
  // Given paths replace the temporary ones but aren't created or removed here; the caller looks
  // after them.
  return { ...folders, ...given };
}

export function createFakeShell(options: FakeShellOptions = {}): FakeShell {
  const { platform = 'linux', env = {}, isReady = true, isPackaged = false } = options;
  const windows = new FakeWindows((window) => {
    // `app` is declared further down. That works because this runs only after a window has closed,
    // when both exist. Closings that come from a quit or a lost browser aren't reported as the
    // user's.
    if (!app.hasBrowser || app.isQuitting) return;
    app.emit('window-closed', window);
    // The closed window is already marked destroyed, so `all()` no longer counts it.
    if (windows.all().length === 0) app.emit('window-all-closed');
  });
  // `all` is an arrow function held in a field, so it keeps its `this` when passed on its own.
  const app = new FakeApp(createFolders(options.folders), isReady, windows.all);
  app.isPackaged = isPackaged;
  return {
    platform,
    release: options.release ?? '',
    env,
    app,
    windows,
    channels: new FakeChannels(windows.all),
    permissions: new FakePermissions(),
    screens: new FakeScreens(options.displays ?? [fullHdDisplay]),
    pointer: new FakePointer(),
    capture: new FakeCapture(),
    dialogs: new FakeDialogs(),
    menu: new FakeMenu(),
    tray: new FakeTray(),
    notifications: new FakeNotifications(),
    links: new FakeLinks(),
    secrets: new FakeSecrets(),
  };
}
