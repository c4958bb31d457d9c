import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createFakeShell, type FakeShellOptions, type FakeWindow } from '../../shell/fake';
import { start } from './start';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

async function launch(options: FakeShellOptions = {}, prepare?: (shell: FakeShell) => void) {
  const shell = createFakeShell({ isReady: false, ...options });
  prepare?.(shell);
  const started = start(shell);
  shell.app.becomeReady();
  const context = await started;
  await vi.advanceTimersByTimeAsync(2000);
  return { shell, context, windows: shell.windows };
}
type FakeShell = ReturnType<typeof createFakeShell>;

const hudUrl = 'http://app.quillary.localhost/?windowType=hud-overlay';

test('a start ends with the launch bar, the menu and the tray', async () => {
  const { shell, windows } = await launch();
  expect(windows.all().map(({ page }) => page.getUrl())).toEqual([hudUrl]);
  expect(windows.ofKind('hud-overlay')?.isVisible()).toBe(true);
  expect(shell.app.pageServer).toMatch(/^http:\/\/127\.0\.0\.1:\d+$/);
  expect(shell.tray.icons[0]).toMatchObject({ tooltip: 'Quillary' });
  expect(shell.menu.menus.map((menu) => 'label' in menu && menu.label)).toEqual([
    'File',
    'Edit',
    'View',
    'Window',
  ]);
});

test('a launch bar that was sent away leaves a way back, also on a desktop without a tray', async () => {
  const { shell, context, windows } = await launch();
  const bar = windows.ofKind('hud-overlay')!;
  const sendAway = () => {
    shell.channels.tell(bar, 'hud-overlay-hide');
    return vi.advanceTimersByTimeAsync(100);
  };
  await sendAway();
  expect([bar.isVisible(), shell.notifications.shown]).toEqual([false, []]);
  shell.tray.icons[0]!.choose('Open');
  expect(bar.isVisible()).toBe(true);

  shell.tray.icons[0]!.hasPanel = false;
  await sendAway();
  expect(bar.isVisible()).toBe(false);
  shell.notifications.shown[0]!.onClick();
  expect([bar.isVisible(), shell.notifications.shown]).toEqual([true, []]);

  const dismiss = async () => {
    await sendAway();
    shell.notifications.shown.at(-1)!.onDismissed();
    return bar.isVisible();
  };
  expect(await dismiss()).toBe(true);
  context!.windows.openHomeWindow();
  await vi.advanceTimersByTimeAsync(2000);
  expect(await dismiss()).toBe(false);
  context!.windows.keepHudInView(true);
  expect(await dismiss()).toBe(true);
  context!.windows.keepHudInView(false);

  shell.notifications.available = false;
  const sentAway = sendAway();
  context!.windows.showRecorder();
  await sentAway;
  expect(bar.isMinimized()).toBe(false);
  await sendAway();
  expect(bar.isMinimized()).toBe(true);
});

test('without a tray, the launch bar comes back when the project that hid it is closed', async () => {
  const { shell, context, windows } = await launch();
  const bar = windows.ofKind('hud-overlay')!;
  const visit = async () => {
    context!.windows.openEditorWindow();
    await vi.advanceTimersByTimeAsync(2000);
    expect(bar.isVisible()).toBe(false);
    context!.windows.closeEditorWindow();
    await vi.advanceTimersByTimeAsync(100);
    return bar.isVisible();
  };
  expect(await visit()).toBe(false);
  shell.tray.icons[0]!.hasPanel = false;
  expect(await visit()).toBe(true);
});

test('a second start brings the first one forward and ends itself', async () => {
  const first = await launch();
  const bar = first.windows.ofKind('hud-overlay')!;
  bar.minimize();
  first.shell.app.emit('second-instance');
  await vi.advanceTimersByTimeAsync(2000);
  const shown = first.windows.ofKind('hud-overlay')!;
  expect([shown.isVisible(), shown.isMinimized()]).toEqual([true, false]);

  const occupied = (shell: FakeShell) => {
    shell.app.hasInstanceLock = false;
  };
  const second = await launch({}, occupied);
  expect([second.shell.app.exitCode, second.windows.created.length]).toEqual([0, 0]);

  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {});
  const unattended = await launch({ env: { QUILLARY_SMOKE_EXPORT: '1' } }, occupied);
  expect(unattended.shell.app.exitCode).toBe(1);
  expect(complaint).toHaveBeenCalledWith(expect.stringContaining('already running'));
});

test('a second start leaves alone a launch bar that is about to record', async () => {
  const { shell, windows } = await launch();
  const bar = windows.ofKind('hud-overlay')!;
  await shell.channels.request(bar, 'check-recordings-folder');
  shell.app.emit('second-instance');
  await vi.advanceTimersByTimeAsync(2000);
  expect(bar.isDestroyed()).toBe(false);
});

test('the windows come back when their browser dies, unless it does so again and again', async () => {
  const { shell, context, windows } = await launch();
  const loseBrowser = async () => {
    shell.dialogs.willAnswer('OK');
    shell.app.loseBrowser();
    await vi.advanceTimersByTimeAsync(2000);
  };
  context!.windows.openEditorWindow();
  await vi.advanceTimersByTimeAsync(2000);
  await loseBrowser();
  expect(windows.all()).toEqual([windows.ofKind('editor')]);
  await loseBrowser();
  await shell.app.cleanup;
  expect(shell.app.exitCode).toBe(1);
  expect(shell.dialogs.shown).toMatchObject([
    { message: 'Quillary had to open its windows again.' },
    { message: 'Quillary has to close.' },
  ]);
});

test('an unattended export has only an editor, and ends with it on every platform', async () => {
  const env = { QUILLARY_SMOKE_EXPORT: '1', QUILLARY_SMOKE_EXPORT_INPUT: '/a b.mp4' };
  const { shell, windows } = await launch({ platform: 'darwin', env });
  const [editor, ...others] = windows.all();
  expect(others).toEqual([]);
  const query = new URL(editor!.page.getUrl()).searchParams;
  expect(Object.fromEntries(query)).toEqual({
    windowType: 'editor',
    smokeExport: '1',
    smokeInput: '/a b.mp4',
  });

  // Closed before its end: no video was saved.
  editor!.close();
  await vi.advanceTimersByTimeAsync(100);
  await shell.app.cleanup;
  expect(shell.app.exitCode).toBe(1);
});

test.each([true, false])(
  'the process of an unattended export tells whether it was saved: %s',
  async (isSaved) => {
    const { shell, windows } = await launch({ env: { QUILLARY_SMOKE_EXPORT: '1' } });
    const editor = windows.all()[0] as FakeWindow;
    shell.channels.tell(editor, 'set-has-unsaved-changes', true);
    shell.channels.tell(editor, 'end-unattended-export', isSaved);
    await shell.app.cleanup;
    expect(shell.app.exitCode).toBe(isSaved ? 0 : 1);
  },
);

test('the editor query tells nothing of an export that was not asked for', async () => {
  const env = {
    QUILLARY_SMOKE_EXPORT: 'yes',
    QUILLARY_SMOKE_EXPORT_INPUT: '/a.mp4',
    QUILLARY_DEV_OPEN_RECORDING_INPUT: '/b.mp4',
    QUILLARY_DEV_OPEN_RECORDING_WEBCAM: '',
  };
  const { windows } = await launch({ env });
  expect(windows.all().map(({ page }) => new URL(page.getUrl()).search)).toEqual([
    '?windowType=editor&devOpenInput=%2Fb.mp4',
  ]);
});

test('only the launch bar may use the microphone and capture the screen', async () => {
  const { shell, windows, context } = await launch({ platform: 'linux' });
  const bar = windows.ofKind('hud-overlay')!;
  const home = context!.windows.openHomeWindow() as FakeWindow;
  const request = {
    window: bar,
    permission: 'media',
    isMainFrame: true,
    documentUrl: hudUrl,
    requestingUrl: hudUrl,
    securityOrigins: ['http://app.quillary.localhost/'],
  };
  const ask = shell.permissions;
  expect(ask.requestMedia(request)).toBe(true);
  expect(ask.requestMedia({ ...request, window: home })).toBe(false);
  expect(ask.requestMedia({ ...request, permission: 'geolocation' })).toBe(false);

  shell.capture.sources = [
    { id: 'window:5:0', name: 'Terminal', displayId: '1', thumbnail: null, appIcon: null },
  ];
  const capture = { ...request, videoRequested: true };
  expect(await ask.requestDisplayCapture(capture)).toEqual({
    id: 'screen:1:0',
    name: 'Entire screen',
  });
  context!.activeMedia.selectedSource = { id: 'window:5:0', name: 'Terminal' };
  expect(await ask.requestDisplayCapture(capture)).toEqual({ id: 'window:5:0', name: 'Terminal' });
  expect(await ask.requestDisplayCapture({ ...capture, window: home })).toBeNull();
  expect(await ask.requestDisplayCapture({ ...capture, videoRequested: false })).toBeNull();
});

test('a page stays where it is, and its links open in the browser', async () => {
  const { shell, windows } = await launch();
  const { page } = windows.ofKind('hud-overlay')!;
  expect(page.navigate(hudUrl)).toBe(true);
  expect(page.navigate('https://example.com/help')).toBe(false);
  expect(page.navigate(`${new URL(hudUrl).origin}/other`)).toBe(false);
  expect(page.navigate('https://name:secret@example.com/')).toBe(false);
  expect(page.navigate('file:///etc/passwd')).toBe(false);
  expect(page.navigate(hudUrl, { isRedirect: true })).toBe(false);
  page.openWindow('https://example.com/new');
  expect(shell.links.openedUrls).toEqual(['https://example.com/help', 'https://example.com/new']);
  expect(page.getUrl()).toBe(hudUrl);
});
