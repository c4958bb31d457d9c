import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Shell } from '../../shell';
import { createMainContext, type MainContext } from '../context';
import { isDevelopmentMode } from '../ground/directories';
import { createRendererServer } from '../servers/rendererServer';
import { appIconFile } from '../windows/appIcons';
import { isUnattendedExport } from '../windows/editor/editorWindowQuery';
import { attachNavigationPolicy, isWindowPage } from '../windows/navigationPolicy';
import { applyPagePermissions } from '../windows/pagePermissions';
import { buildApplicationMenu } from './applicationMenu';
import { browserSwitches } from './browserSwitches';
import { followLanguage } from './followLanguage';
import { registerLaunchBarHiding } from './hideLaunchBar';
import { createRecordingStateHandler } from './recordingState';
import { recoverFromLostBrowser } from './recoverFromLostBrowser';
import { registerIpcHandlers } from './registerIpcHandlers';
import { createTrayKeeper } from './tray';

const userModelId = 'app.quillary.desktop';

function followAppEvents({ shell: { app, platform, env, windows: open }, windows }: MainContext) {
  app.on('second-instance', windows.showMainWindow);
  app.on('activate', windows.showMainWindow);
  app.on('window-all-closed', () => {
    if (open.all().length > 0) return;
    // A finished export quits by itself, so a window that closes before that means a failure.
    if (isUnattendedExport(env)) app.quit(1);
    else if (platform !== 'darwin') app.quit();
  });
}

async function createRecordingsFolder({ directories }: MainContext) {
  try {
    await mkdir(directories.defaultRecordings, { recursive: true });
    console.log('RECORDINGS_DIR:', directories.defaultRecordings);
    console.log('User Data Path:', directories.userData);
  } catch (error) {
    console.error('Failed to create recordings directory:', error);
  }
}

async function startServers({ shell: { app, env }, directories, mediaServer }: MainContext) {
  const mediaServerUrl = await mediaServer.startMediaServer().catch((error: unknown) => {
    console.error('[media-server] Failed to start media server:', error);
    return undefined;
  });
  if (isDevelopmentMode(env)) return;
  const pages = createRendererServer(directories.renderer, mediaServerUrl);
  app.setPageServer(await pages.startRendererServer());
}

function warnOfMissingDevices({ platform, permissions }: Shell) {
  if (platform !== 'win32') return;
  const camera = permissions.getMediaAccessStatus('camera');
  const microphone = permissions.getMediaAccessStatus('microphone');
  if (camera !== 'granted') {
    console.warn(
      `[permissions] Camera access is "${camera}" — webcam may not work. Check Windows Settings > Privacy > Camera.`,
    );
  }
  if (microphone !== 'granted') {
    console.warn(
      `[permissions] Microphone access is "${microphone}" — mic recording may not work. Check Windows Settings > Privacy > Microphone.`,
    );
  }
}

async function logGpuDiagnostics({ app }: Shell) {
  try {
    const status = await app.getGpuFeatureStatus();
    console.log('[smoke-export] GPU feature status', JSON.stringify(status));
    console.log('[smoke-export] GPU info', JSON.stringify(await app.getGpuInfo()));
  } catch (error) {
    console.error('[smoke-export] Failed to read GPU diagnostics:', error);
  }
}

/** The launch bar; or the editor, when the environment asks for work without a user. */
async function openFirstWindow({ shell, windows }: MainContext) {
  const { env } = shell;
  const openInput = env.QUILLARY_DEV_OPEN_RECORDING_INPUT;
  if (isUnattendedExport(env)) {
    await logGpuDiagnostics(shell);
    const target = env.QUILLARY_SMOKE_EXPORT_PROJECT || env.QUILLARY_SMOKE_EXPORT_INPUT;
    console.log(`[smoke-export] Starting editor smoke export for ${target || '<missing input>'}`);
    windows.openEditorWindow();
  } else if (openInput) {
    console.log(`[dev-open-recording] Starting editor for ${openInput}`);
    windows.openEditorWindow();
  } else windows.ensureHudWindow();
}

/** Runs work that may wait until the user sees the first window. */
function whenFirstWindowShows({ windows }: Shell, action: () => void) {
  const [first] = windows.all();
  const stop = first?.on('show', () => {
    stop?.();
    action();
  });
}

async function holdsInstanceLock({ app, env }: Shell): Promise<boolean> {
  if (isDevelopmentMode(env) || (await app.requestSingleInstanceLock())) return true;
  if (isUnattendedExport(env)) {
    console.error('Quillary is already running; end it before an unattended export.');
    app.exit(1);
  } else app.exit(0);
  return false;
}

/** Runs the program on a desktop; settles once its first window has been asked for. */
export async function start(shell: Shell): Promise<MainContext | null> {
  const { app, platform, windows, links } = shell;
  const context = createMainContext(shell);
  for (const [name, value] of browserSwitches(shell)) app.appendSwitch(name, value);
  windows.onPageCreated((page) => {
    if (isWindowPage(page)) attachNavigationPolicy(page, links.openExternal);
  });
  if (!(await holdsInstanceLock(shell))) return null;

  const ready = app.whenReady();
  followAppEvents(context);
  recoverFromLostBrowser(context);
  applyPagePermissions(context);
  const tray = createTrayKeeper(context);
  followLanguage(context.ipc, () => {
    buildApplicationMenu(context);
    tray.redraw();
  });
  registerIpcHandlers(context, createRecordingStateHandler(context, tray));
  registerLaunchBarHiding(context, tray);
  await Promise.all([ready, createRecordingsFolder(context), startServers(context)]);

  if (platform === 'win32') app.setUserModelId(userModelId);
  warnOfMissingDevices(shell);
  if (platform === 'darwin') {
    await app.setDockIcon(join(context.directories.publicAssets, appIconFile(platform, 512)));
  }
  buildApplicationMenu(context);
  await openFirstWindow(context);
  whenFirstWindowShows(shell, () => {
    tray.createTray();
    // The one line for people; the logs are for developers, who ask for them.
    if (!context.windows.findEditorWindow()) {
      console.info('Quillary is ready: press the red button');
    }
  });
  return context;
}
