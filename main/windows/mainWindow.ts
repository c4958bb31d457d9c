import type { ShellWindow } from '../../shell';
import { pageAddress } from '../ground/pageAddress';
import { cloudServiceQuery } from '../settings/cloudEndpoints';
import { say } from '../texts/say';
import { type CloseGuard, guardEditor } from './editor/closeGuard';
import { createDocumentChoice, type DocumentChoice } from './editor/documentChoice';
import { createEditorReadiness } from './editor/editorReadiness';
import { createEditorWindow } from './editor/editorWindow';
import { isUnattendedExport } from './editor/editorWindowQuery';
import type { HudWindow } from './hud/hudWindow';
import { createWindowSlot } from './liveWindow';
import { loadPage } from './loadPage';
import type { Quit } from './quit';
import type { WindowContext } from './windowContext';

/**
 * The application's main window is the launch bar or the editor: what a second start, the tray and
 * the dock bring forward.
 */
export interface MainWindow extends DocumentChoice {
  getMainWindow(): ShellWindow | null;
  showMainWindow(): void;
  /** Brings the launch bar, or the notice in its place, forward; false without a launch bar. */
  revealHudWindow(): boolean;
  ensureHudWindow(): void;
  /** Ends with a launch bar on screen, whatever else is open. */
  showRecorder(): void;
  /** Whether the user has called for the launch bar after he called for the editor. */
  isHudWanted(): boolean;
  focusAppWindow(window: ShellWindow | null): void;
  findEditorWindow(): ShellWindow | null;
  isEditorWindow(window: ShellWindow | null): boolean;
  openEditorWindow(): ShellWindow;
  /** Opens the editor with the document that was last chosen, also when it has another one open. */
  openChosenDocument(): Promise<void>;
  /** Loads a window's page anew; the editor's only when its document may be given up. */
  reloadPage(window: ShellWindow): Promise<void>;
  /** Runs an action once the open editor's page listens to events. */
  whenEditorListens(action: () => void): void;
  closeEditorWindow(): void;
  dialogParentWindow(): ShellWindow | null;
}

export function createMainWindow(context: WindowContext, hud: HudWindow, quit: Quit): MainWindow {
  const { shell } = context;
  const { platform, app, windows, env } = shell;
  const main = createWindowSlot();
  const editor = createWindowSlot();
  const documentChoice = createDocumentChoice(editor.get, context.activeMedia);
  /** The editor takes a moment to appear, and must not send away a launch bar that was called since. */
  let isHudWanted = false;
  let editorGuard: CloseGuard | null = null;
  let whenEditorListens = (_action: () => void) => {};

  const isEditorWindow = (window: ShellWindow | null) =>
    window !== null && window.id === editor.get()?.id;

  function bringForward(window: ShellWindow) {
    if (window.isMinimized()) window.restore();
    if (!window.isVisible()) window.show();
    window.raise();
    window.focus();
  }

  function revealHudWindow(): boolean {
    const bar = hud.getHudWindow();
    if (!bar) return false;
    isHudWanted = true;
    hud.focusHud(bar);
    return true;
  }

  function focusAppWindow(window: ShellWindow | null) {
    if (!window || window.isDestroyed()) return;
    if (isEditorWindow(window)) bringForward(window);
    else revealHudWindow();
  }

  function createHud(): ShellWindow {
    isHudWanted = true;
    return hud.createHudOverlayWindow();
  }

  function whenReady(action: () => void) {
    void app.whenReady().then(action, () => {});
  }

  function ensureHudWindow() {
    if (!app.isReady()) {
      whenReady(() => {
        if (!main.get()) ensureHudWindow();
      });
      return;
    }
    const existing = main.get() ?? hud.getHudWindow();
    main.set(existing ?? createHud());
    if (existing) focusAppWindow(existing);
  }

  /** Replaces the launch bar by a new one at its home position. */
  function replaceHud(bar: ShellWindow) {
    main.clear();
    bar.destroy();
    ensureHudWindow();
  }

  function showMainWindow() {
    if (!app.isReady()) {
      whenReady(showMainWindow);
      return;
    }
    const bar = hud.getHudWindow();
    const window = hud.isHudNeeded() ? bar : (main.get() ?? bar);
    if (!window) {
      ensureHudWindow();
      return;
    }
    editorGuard?.programIsWanted();
    // A launch bar that is only needed to record leaves its place to the editor.
    if (!main.get()) main.set(window);
    const isHud = !isEditorWindow(window);
    if (isHud && platform === 'linux' && !window.isFocused() && hud.isHudReplaceable()) {
      replaceHud(window);
    } else {
      // The user wants to use the launch bar, so it takes the keyboard, also while it records.
      if (isHud && platform !== 'win32') window.setFocusable(true);
      focusAppWindow(window);
    }
  }

  function showRecorder() {
    if (revealHudWindow()) return;
    const bar = createHud();
    if (!main.get()) main.set(bar);
  }

  function closeEditorWindow() {
    const window = editor.get();
    editorGuard?.confirmClose();
    window?.close();
  }

  /** Windows has no tray and no dock to come back from, so the launch bar follows the editor. */
  function closeEditorToHud() {
    const window = editor.get();
    window?.hide();
    if (main.get()?.id === window?.id) main.clear();
    ensureHudWindow();
    closeEditorWindow();
  }

  function makeRoomForEditor() {
    if (!isHudWanted) hud.hideHud();
  }

  function ensureEditorWindow(): ShellWindow {
    const existing = editor.get();
    if (existing) {
      main.set(existing);
      makeRoomForEditor();
      // A window that has never been shown is still loading, and shows itself when it is ready.
      if (existing.isVisible() || existing.isMinimized()) focusAppWindow(existing);
      return existing;
    }
    const window = createEditorWindow(context);
    // Until then the launch bar says that the recording is being prepared: a bare screen looks like a crash.
    const stopWaiting = window.on('show', () => {
      stopWaiting();
      makeRoomForEditor();
    });
    editor.set(window);
    main.set(window);
    whenEditorListens = createEditorReadiness(context, window);
    window.on('closed', () => void documentChoice.applyChoice());
    if (!isUnattendedExport(env)) {
      editorGuard = guardEditor(context, window, quit, {
        close: closeEditorWindow,
        closeToHud: closeEditorToHud,
      });
    }
    return window;
  }

  function openEditorWindow(): ShellWindow {
    isHudWanted = false;
    return ensureEditorWindow();
  }

  /** Tells the user where a recording was saved that the editor didn't open. */
  async function tellWhereItIs(recording: string, parent: ShellWindow) {
    const answer = await shell.dialogs.showMessageBox({
      kind: 'info',
      title: say('Recording Saved'),
      message: say('Your new recording is saved, but not opened.'),
      detail: `${recording}\n\n${say('To open it, choose “Open video file” in the menu of the launch bar, or “Edit a video” on the home page.')}`,
      buttons: [say('OK'), say('Show in Folder')],
      defaultId: 0,
      cancelId: 0,
      parent,
    });
    if (answer === 1) await shell.links.showInFolder(recording);
  }

  async function openChosenDocument() {
    const window = openEditorWindow();
    const waiting = documentChoice.waitingDocument();
    if (!waiting) return;
    const { videoPath, isNewRecording } = waiting;
    const way = isNewRecording ? 'openRecording' : 'open';
    const mayOpen = await editorGuard?.agreeToLeaveDocument(way);
    if (window.isDestroyed()) {
      // It was being closed at the same time; what was chosen is wanted all the same.
      if (!mayOpen || quit.isQuitting()) return;
      await documentChoice.applyChoice();
      ensureEditorWindow();
      return;
    }
    if (!mayOpen) {
      if (isNewRecording) {
        tellWhereItIs(videoPath, window).catch((error) =>
          console.error('[main] The user could not be told of the recording:', error),
        );
      }
      return;
    }
    // Both run in the page that is about to be replaced.
    context.activeMedia.hasUnfinishedExport = false;
    context.activeMedia.isCopyingEdit = false;
    await documentChoice.applyChoice();
    loadPage(window, pageAddress(env, 'editor', cloudServiceQuery(shell)));
  }

  return {
    getMainWindow: main.get,
    showMainWindow,
    revealHudWindow,
    ensureHudWindow,
    showRecorder,
    isHudWanted: () => isHudWanted,
    focusAppWindow,
    findEditorWindow: editor.get,
    isEditorWindow,
    openEditorWindow,
    openChosenDocument,
    async reloadPage(window) {
      // The recording would end with the launch bar's page.
      if (hud.isHudNeeded() && window.id === hud.getHudWindow()?.id) return;
      const guard = isEditorWindow(window) ? editorGuard : null;
      if (guard && !(await guard.agreeToLeaveDocument('reload'))) return;
      if (!window.isDestroyed()) window.page.reload();
    },
    whenEditorListens: (action) => whenEditorListens(action),
    closeEditorWindow,
    dialogParentWindow: () => windows.getFocused() ?? main.get() ?? hud.getHudWindow(),
    chooseDocument: documentChoice.chooseDocument,
  };
}
