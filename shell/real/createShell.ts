/*
 * Builds the whole shell: it opens the desktop, or imagines one when headless, and then joins page
 * server, channels, windows, capture, application and services. No browser runs yet when
 * `createShell` resolves; `App` is given a `start` that launches it. The variable `browser` is
 * shared by most of the callbacks: `start` sets it, the browser's end clears it, and the others
 * read it afresh at each call. The desktop has to come first, because windows, capture and menus
 * of the shell depend on its X11 connection and scale factor.
 */
import { readFileSync } from 'node:fs';
import { release } from 'node:os';
import { type Environment, pageOrigin, type Shell } from '../index';
import { App } from './app/app';
import { findFolders } from './app/folders';
import { createCapture } from './capture/createCapture';
import { createCaptureFilter } from './capture/filter/captureFilter';
import type { Browser } from './chromium/browser';
import { hasGraphicsCard, hasLittleSharedMemory } from './chromium/findBrowser';
import { openPageFile } from './chromium/pageFiles';
import { shareProtocol } from './chromium/shareProtocol';
import { startBrowser } from './chromium/startBrowser';
import { imagineDesktop, openDesktop } from './desktop';
import { createMenu } from './menu';
import { createPermissions } from './permissions';
import { Channels } from './server/channels';
import { PageServer } from './server/pageServer';
import { createDialogs } from './services/dialogs';
import { createLinks } from './services/links';
import { createNotifications } from './services/notifications';
import { createPowerSaveBlocker } from './services/powerSave';
import { createSecrets } from './services/secrets';
import { createTray } from './services/tray';
import { followPages } from './windows/followPages';
import { serveUnfocusable } from './windows/serveUnfocusable';
import { Windows } from './windows/windows';
import { activateWindowOf } from './x11/activateWindowOf';
import { type DesktopSettings, followDesktopSettings, hasDarkTheme } from './x11/xsettings';

interface ShellOptions {
  name: string;
  version: string;
  isPackaged: boolean;
  /** The program's root, where its built files lie. */
  applicationFolder: string;
  env: Environment;
  /** A script that every page with a bridge runs before its own code. */
  pageScriptPath: string;
  /** Windows are pages that nobody sees; needs no display. */
  isHeadless?: boolean;
  /** Where tools may speak to the browser; see `shareProtocol`. */
  debugSocket?: string | undefined;
  /**
   * Takes the place of `process.exit`, which is used when this is left out.
   */
  exitProcess?(code: number): void;
}

/** Grants what the browser would ask the user for. The layer's own rules still decide. */
function allowMedia({ protocol }: Browser): void {
  const permissions = ['audioCapture', 'videoCapture', 'displayCapture', 'localFonts'];
  // The grant covers `pageOrigin` alone; a page of another origin gets nothing from it.
  protocol.browser.tell('Browser.grantPermissions', { origin: pageOrigin, permissions });
}

/** The desktop layer over the system's Chromium and X11; rejects with a `StartError`. */
export async function createShell(options: ShellOptions): Promise<Shell> {
  const { env, name, version, isPackaged, applicationFolder, isHeadless = false } = options;
  // Its thread takes a while to start, which it does while the desktop answers.
  const [desktop, filter] = isHeadless
    ? [imagineDesktop(), null]
    : await Promise.all([openDesktop(env), createCaptureFilter(env)]);
  const { x11, screens, pointer, surfaces } = desktop;
  // It listens only from `start` on, which asks it for its port.
  const pageServer = new PageServer();
  const channels = new Channels(pageServer);
  const permissions = createPermissions(channels);
  // Null before the first start, after a failed one and once the browser has ended.
  let browser: Browser | null = null;

  // Read once and before any browser starts, so a missing script makes `createShell` reject
  // instead of leaving windows without a bridge.
  const bridge = readFileSync(options.pageScriptPath, 'utf8');
  const windows = new Windows({
    pageServer,
    channels,
    surfaces,
    // Frames inside a page, and pages that aren't ours, get nothing.
    pageScript: (connection) => {
      // The bridge stands in the same block as `shellConnection` and can read it; being a `const`,
      // the name doesn't exist for scripts outside the block. `JSON.stringify` turns the
      // connection into a literal that can stand in the source.
      return `if (window === top && location.protocol !== 'about:') {
        const shellConnection = ${JSON.stringify(connection)};
        ${bridge}
      }`;
    },
    leaveOutOfCaptures: (ids) => filter?.leaveOut(ids),
    onClosed: (window) => {
      // `app` is declared further down. Only its `start` sets `browser`, so testing `browser`
      // first also keeps `app` from being read before it exists.
      if (!browser || app.isEnding()) return;
      app.emit('window-closed', window);
      if (windows.all().length === 0) app.emit('window-all-closed');
    },
  });

  const capture =
    x11 && filter
      ? createCapture(channels, {
          env,
          filter,
          x11,
          listMonitors: screens.monitors,
          mayCapture: permissions.mayUseMedia,
          // A function and not a number, because capture is made before the browser starts, and
          // the pid is gone when it ends. Here 0 means that none runs, while `App` gets null for
          // the same.
          getBrowserPid: () => browser?.pid ?? 0,
        })
      : null;

  const app = new App(
    {
      name,
      version,
      isPackaged,
      folders: findFolders(env, name, applicationFolder),
      env,
    },
    {
      async start(userDataFolder, switches) {
        const started = await startBrowser(
          env,
          userDataFolder,
          {
            pagePort: await pageServer.listen(),
            scaleFactor: screens.scaleFactor,
            isHeadless,
            isRoot: process.getuid?.() === 0,
            hasLittleSharedMemory: hasLittleSharedMemory(),
            hasGraphicsCard: hasGraphicsCard(),
            requested: switches,
            captureSwitches: filter?.browserSwitches ?? [],
          },
          filter?.prepareBrowser,
          windows.run,
        );
        browser = started;
        // Not waited for, and a failure is dropped: windows can open without it.
        filter?.browserHasStarted().catch(() => {});
        if (options.debugSocket) {
          // `shareProtocol` is called at once; what it returns runs when the browser ends.
          started.ended.then(shareProtocol(started.protocol, options.debugSocket));
        }
        // Without a filter, as in headless work, `isActive` is undefined and the permissions are
        // granted too.
        if (!filter?.isActive) allowMedia(started);
        started.ended.then(() => {
          // Cleared before `endAll`, so that `onClosed` returns at once for windows that go down
          // with the browser. The application hears one `browser-lost` instead.
          browser = null;
          if (app.isEnding()) return;
          console.error('The browser behind the windows has ended unexpectedly');
          app.emit('browser-lost');
          windows.endAll();
        });
      },
      // Stops at the first window that refuses; with no windows the answer is yes.
      everyWindowAgrees: () => windows.all().every((window) => window.agreesToClose()),
      closeWindows() {
        for (const window of windows.all()) window.destroy();
      },
      async stop({ force }) {
        // By force nothing is waited for, and capture isn't closed. Otherwise browser and capture
        // close side by side, and the page server and the X11 connection they work with go only
        // afterwards.
        if (force) browser?.kill();
        else await Promise.all([browser?.close(), capture?.close()]);
        pageServer.close();
        x11?.close();
      },
      setPageServer: (baseUrl) => pageServer.setTarget(baseUrl),
      getBrowserPid: () => browser?.pid ?? null,
      // Needs a running browser, since the profile folder is read from it.
      openPageFile: (beginning, neededBytes) =>
        openPageFile(browser!.profileFolder, beginning, neededBytes),
      async getGpuInfo() {
        const { gpu, modelName, modelVersion } = await browser!.protocol.browser.send<{
          gpu: { devices: unknown[]; featureStatus?: Record<string, string> };
          modelName: string;
          modelVersion: string;
        }>('SystemInfo.getInfo');
        const info = {
          gpuDevice: gpu.devices,
          machineModelName: modelName,
          machineModelVersion: modelVersion,
        };
        // The browser may leave `featureStatus` out; callers then get an empty object.
        return { status: gpu.featureStatus ?? {}, info };
      },
      blockPowerSave: createPowerSaveBlocker(name, env),
      exitProcess: options.exitProcess ?? ((code) => process.exit(code)),
    },
  );

  // Null without X11, in which case `followPages` gets undefined in place of `setMenuOpen`.
  const unfocusable = x11 && serveUnfocusable(x11, screens.scaleFactor, channels, windows);
  followPages(channels, windows, screens, unfocusable?.setMenuOpen);
  if (x11) {
    const follow = (settings: DesktopSettings) => windows.setDark(hasDarkTheme(settings));
    // The shell is returned without waiting for the desktop's settings, and it works on if they
    // can't be followed.
    followDesktopSettings(x11, follow).catch(() => {});
  }

  return {
    platform: 'linux',
    release: release(),
    env,
    app,
    windows,
    channels,
    permissions,
    screens,
    pointer,
    capture: capture ?? {
      asksUser: false,
      // Without X11 or a filter nothing can be listed or found, but callers get the same methods
      // and promises and needn't test for a missing capture.
      canLeaveWindowsOut: async () => false,
      mayShow: () => true,
      findWindow: async () => null,
      isPointerOn: async () => true,
      listSources: async () => [],
    },
    dialogs: createDialogs({
      env,
      // Null also for a window that has closed in the meantime.
      getNativeId: ({ id }) => windows.get(id)?.nativeId ?? null,
      // Without X11 the result is still a function, so the caller can call it either way.
      activateWindowOf: (pid, activation) =>
        x11 ? activateWindowOf(x11, screens, pid, activation) : () => {},
    }),
    menu: createMenu(channels, windows, () => app.quit()),
    tray: createTray(name, env),
    notifications: createNotifications(name, env),
    links: createLinks(env),
    secrets: createSecrets(name, env),
  };
}
