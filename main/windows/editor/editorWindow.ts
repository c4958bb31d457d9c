/*
 * Creates the editor's window at its remembered or default place and starts loading its page. The
 * window is returned before the page has loaded, so callers can't assume that it is visible or
 * listening. It is shown by whichever comes first: the page's first picture, a delay after
 * loading, or the final failure to load. On closing, its place goes into the app settings, where
 * the next call finds it. An unattended export takes its own path: it stores no place and asks
 * nobody about a crash.
 */
import { isDeepStrictEqual } from 'node:util';
import type { Rect, Shell, ShellWindow } from '../../../shell';
import { moveInside } from '../../../shell/moveInside';
import { isJsonObject } from '../../ground/jsonFileStore';
import { pageAddress } from '../../ground/pageAddress';
import { type AppSettings, rememberAppSetting } from '../../settings/appSettings';
import { cloudServiceQuery } from '../../settings/cloudEndpoints';
import { windowIconPath } from '../appIcons';
import { recoverFromCrashes } from '../crashRecovery';
import type { WindowContext } from '../windowContext';
import { centredIn, noLargerThan } from '../windowPlaces';
import { editorWindowQuery, isUnattendedExport } from './editorWindowQuery';

const loadTimeoutMs = 5000;
/** Until then the window waits for its page's first picture, so that nobody sees it empty. */
const forcedShowDelayMs = 1000;

const placeKey = 'quillary.editor.window';

/**
 * The stored value may be anything, so it is checked here. Number.isFinite converts nothing: the
 * string "800", NaN and a missing field are all refused, and so is a width or height of zero.
 */
function isRect(value: unknown): value is Rect {
  if (!isJsonObject(value)) return false;
  const { x, y, width, height } = value;
  return [x, y, width, height].every(Number.isFinite) && Number(width) > 0 && Number(height) > 0;
}

/** Where the editor was closed last, as far as that is still on a screen. */
function recallPlace(
  { screens }: Pick<Shell, 'screens'>,
  { readAppSetting }: Pick<AppSettings, 'readAppSetting'>,
): Rect | null {
  const place = readAppSetting(placeKey);
  if (!isRect(place)) return null;
  const { workArea } = screens.matching(place);
  // The size is cut down before the move, since a larger rectangle could not fit inside at all. A
  // place 2000 wide on a work area of 1440 becomes 1440 wide.
  const width = Math.min(place.width, workArea.width);
  const height = Math.min(place.height, workArea.height);
  return moveInside({ ...place, width, height }, workArea);
}

function defaultPlace(platform: string, workArea: Rect): Rect {
  // Outside macOS the window fills the work area. On macOS it gets 85% of each side: 1440 by 900
  // gives 1224 by 765.
  if (platform !== 'darwin') return { ...workArea };
  return centredIn(workArea, {
    width: Math.round(workArea.width * 0.85),
    height: Math.round(workArea.height * 0.85),
  });
}

/**
 * Loads once, and once more when that fails or takes too long; then it shows what there is. A page that
 * is seen already is only slow: someone may be working in it.
 */
async function loadWithRetry(editor: ShellWindow, url: string): Promise<void> {
  let timer: NodeJS.Timeout | undefined;
  // A single error object, so that the catch below can tell by identity whether the time ran out
  // or the load itself failed.
  const tooSlow = new Error('load-timeout');
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(tooSlow), loadTimeoutMs);
  });
  editor.on('closed', () => clearTimeout(timer));
  console.log('[editor-window] load-url', url);
  try {
    await Promise.race([editor.page.load(url), timeout]);
  } catch (error) {
    // A failed load is tried again even if the window is visible; only a timeout is let pass then,
    // because a second load would throw away what is being done in the page.
    if (editor.isDestroyed() || (error === tooSlow && editor.isVisible())) return;
    console.warn('[editor-window] the page failed to load, trying again', url, error);
    // This attempt has no time limit, and its failure goes to the caller.
    await editor.page.load(url);
  } finally {
    clearTimeout(timer);
  }
}

export function createEditorWindow({
  shell,
  ipc,
  directories,
  appSettings,
}: Pick<WindowContext, 'shell' | 'ipc' | 'directories' | 'appSettings'>): ShellWindow {
  const { platform, windows, screens, env } = shell;
  const startedAt = performance.now();
  const elapsed = () => `${Math.round(performance.now() - startedAt)}ms`;
  console.log('[PERF:MAIN] createEditorWindow: STARTED');
  const { workArea } = screens.primary();
  const bounds = recallPlace(shell, appSettings) ?? defaultPlace(platform, workArea);
  const editor = windows.create({
    bounds,
    minSize: noLargerThan(workArea, { width: 800, height: 600 }),
    title: 'Quillary',
    iconPath: windowIconPath(platform, directories),
    backgroundColor: '#000000',
    bridge: true,
    ...(platform === 'darwin' ? { windowButtonsAt: { x: 12, y: 12 } } : { menuStrip: true }),
  });
  editor.on('ready-to-show', () => {
    console.log(`[PERF:MAIN] Editor Window: ready-to-show in ${elapsed()}`);
    editor.show();
  });
  editor.on('closed', () => {
    const place = editor.getBounds();
    // Compared with the bounds the window was created with. One that was never moved stores
    // nothing, so a default place is worked out anew next time.
    const isMoved = !isDeepStrictEqual(place, bounds);
    if (isMoved && !isUnattendedExport(env)) rememberAppSetting(appSettings, placeKey, place);
  });
  editor.on('show', () => console.log('[editor-window] show'));
  editor.on('focus', () => console.log('[editor-window] focus'));
  editor.page.on('finished-load', () => {
    console.log(`[PERF:MAIN] Editor Window: did-finish-load in ${elapsed()}`);
    ipc.send(editor, 'main-process-message', new Date().toLocaleString());
    setTimeout(() => {
      // After a reload the window is usually visible already, and nothing happens.
      if (editor.isDestroyed() || editor.isVisible()) return;
      console.log('[editor-window] forcing show after did-finish-load');
      editor.show();
    }, forcedShowDelayMs);
  });
  editor.page.on('failed-load', ({ code, description, url }) => {
    console.error('[editor-window] did-fail-load', code, description, url);
  });
  const isUnattended = isUnattendedExport(env);
  // The crash dialog would wait for an answer that nobody gives, so an unattended export ends the
  // program with exit code 1 instead.
  if (isUnattended) editor.page.on('crashed', () => shell.app.exit(1));
  else recoverFromCrashes(shell, editor);
  const address = pageAddress(env, 'editor', {
    ...editorWindowQuery(env),
    ...(!isUnattended && cloudServiceQuery(shell)),
  });
  // Started last, when the listeners above are in place, and not awaited. An error arrives here
  // only after the second attempt has failed.
  loadWithRetry(editor, address).catch((error: unknown) => {
    if (editor.isDestroyed()) return;
    console.error('[editor-window] the page could not be loaded:', error);
    // Better an empty window that can be closed than none at all.
    editor.show();
  });
  return editor;
}
