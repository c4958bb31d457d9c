/*
 * Tests the life of an update through the channels that pages use, from offer to download,
 * restart, reminder and failure. Each test builds its own context with a service whose download
 * finishes at once or fails on demand. On darwin the notice is the toast window, on linux the
 * dialogs of the fake shell. The last test checks the progress arithmetic directly, without a
 * context.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { FakeShellOptions } from '../../../shell/fake';
import { createTestContext } from '../../testContext';
import { describeUpdate, type UpdateState } from './describeUpdate';
import { registerUpdateIpc } from './registerUpdateIpc';
import type { DownloadFigures, UpdateService } from './updateService';

beforeEach(() => {
  // Only these two are faked, so the clock behind Date and the work on promises go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => vi.useRealTimers();
});

const minute = 60_000;

function start(options: FakeShellOptions = { platform: 'darwin' }) {
  const context = createTestContext(options);
  const restart = vi.fn();
  // An object and not a plain value, so that a test can set the reason after the service was
  // built.
  const failure = { reason: null as string | null };
  const service: UpdateService = {
    setChannel: vi.fn(),
    async download(_, onProgress) {
      if (failure.reason) throw new Error(failure.reason);
      onProgress({ transferredBytes: 5, totalBytes: 10 });
      return { installAndRestart: restart };
    },
  };
  const updates = registerUpdateIpc(context, service);
  const page = context.page();
  // A toast window that doesn't exist counts as not shown.
  const isShown = () => context.windows.getUpdateToastWindow()?.isVisible() ?? false;
  return {
    ...context,
    page,
    updates,
    service,
    restart,
    failure,
    isShown,
    offer: () =>
      updates.offer({ version: '2.0', isExperimental: false, isPreview: false, service }),
    // Undefined when there is no payload, that is, when there is no notice to show.
    phase: async () => (await page.request('get-current-update-toast-payload'))?.phase,
  };
}

test('without an update there is nothing to do, and each channel says so', async () => {
  const { page, restart } = start();
  for (const channel of [
    'install-downloaded-update',
    'download-available-update',
    'defer-downloaded-update',
    'skip-update-version',
  ] as const) {
    expect(await page.request(channel)).toMatchObject({ success: false });
  }
  // Dismissing is the exception: with nothing to dismiss it still succeeds.
  expect(await page.request('dismiss-update-toast')).toEqual({ success: true });
  expect(restart).not.toHaveBeenCalled();
});

test('only a version that was downloaded can be installed', async () => {
  const { page, offer, phase, restart } = start();
  void offer();
  expect(await phase()).toBe('available');
  // Installing is refused while the version is merely available; the phase has to reach ready
  // first.
  expect(await page.request('install-downloaded-update')).toMatchObject({ success: false });
  expect(await page.request('download-available-update')).toEqual({ success: true });
  expect(await phase()).toBe('ready');
  // The page didn't ask for a restart with the download, so the update waits for its own request.
  expect(restart).not.toHaveBeenCalled();
  await page.request('install-downloaded-update');
  expect(restart).toHaveBeenCalledOnce();
});

test('who asked for a restart gets it after the download, but not while he records', async () => {
  const { page, windows, updates, offer, phase, restart } = start();
  void offer();
  windows.setHudRecordingLayout(true);
  await page.request('download-available-update', true);
  // The download was asked to install, but the recording holds the restart back and the update
  // stays ready.
  expect(restart).not.toHaveBeenCalled();
  expect(await phase()).toBe('ready');
  windows.setHudRecordingLayout(false);
  // Skipping and offering again gives a second round with the same version, now without a
  // recording, and this one restarts.
  void updates.skip();
  void offer();
  await page.request('download-available-update', true);
  expect(restart).toHaveBeenCalledOnce();
});

test('a failed download is told, and offered again later', async () => {
  const { page, offer, phase, failure, isShown } = start();
  failure.reason = 'No network';
  void offer();
  expect(await page.request('download-available-update')).toMatchObject({ message: 'No network' });
  expect(await phase()).toBe('error');
  expect(await page.request('get-update-status-summary')).toMatchObject({
    status: 'error',
    availableVersion: '2.0',
  });
  await page.request('dismiss-update-toast');
  // The reminder is due after 180 minutes: at 179 the toast is still hidden, one minute later it
  // is back.
  vi.advanceTimersByTime(179 * minute);
  expect(isShown()).toBe(false);
  vi.advanceTimersByTime(minute);
  expect(isShown()).toBe(true);
  // The old error is gone when the offer returns, so the phase is available again and not error.
  expect(await phase()).toBe('available');
});

test('a notice waits until a recording has ended, and leaves the launch bar alone', async () => {
  const { windows, updates, offer, isShown } = start();
  // The launch bar must stay visible beside the toast, so its state is checked together with that
  // of the toast.
  const bar = windows.createHudOverlayWindow();
  bar.show();
  void offer();
  expect([isShown(), bar.isVisible()]).toEqual([true, true]);
  windows.setHudRecordingLayout(true);
  updates.followRecording(true);
  expect(isShown()).toBe(false);
  // A new offer during the recording must not bring the toast up either.
  void offer();
  expect(isShown()).toBe(false);
  windows.setHudRecordingLayout(false);
  // The end of the recording alone brings the notice back, without another offer.
  updates.followRecording(false);
  expect(isShown()).toBe(true);
});

test('elsewhere the system asks, and a preview installs nothing', async () => {
  const { shell, page, updates, service, restart } = start({ platform: 'linux' });
  // One answer for each box: the first by the label of its button, the second by index 0, its OK
  // button.
  shell.dialogs.willAnswer('Install & Restart', 0);
  expect(await page.request('preview-update-toast')).toEqual({ success: true });
  expect(shell.dialogs.shown.map(({ title }) => title)).toEqual([
    'Update Available',
    'Preview Only',
  ]);
  expect(await page.request('get-update-status-summary')).toMatchObject({ status: 'idle' });

  shell.dialogs.willAnswer('Install & Restart');
  await updates.offer({ version: '2.0', isExperimental: false, isPreview: false, service });
  // The notice calls onAccept without waiting for it, so the restart can come after the offer has
  // settled.
  await vi.waitFor(() => expect(restart).toHaveBeenCalledOnce());
});

test('a preview downloads step by step and is over when it is dismissed', async () => {
  const { page, phase } = start();
  await page.request('preview-update-toast');
  const download = page.request('download-available-update');
  // The first step comes after 300 ms: 20 percent of 20 MiB is 4 MiB, which leaves 16.0.
  await vi.advanceTimersByTimeAsync(300);
  expect(await page.request('get-current-update-toast-payload')).toMatchObject({
    progressPercent: 20,
    detail: '16.0 MB left before Quillary restarts.',
    isPreview: true,
  });
  // The other four steps take 300 ms each, 1200 in all.
  await vi.advanceTimersByTimeAsync(1200);
  await download;
  expect(await phase()).toBe('ready');
  await page.request('dismiss-update-toast');
  // A dismissed preview leaves no payload behind, so it isn't offered again later.
  expect(await phase()).toBeUndefined();
});

test('the experimental channel is chosen with a real yes, and remembered', async () => {
  const { page, service } = start();
  // The string 'true' is not a boolean and must leave the setting as it was.
  expect(await page.request('set-experimental-updates-enabled', 'true' as never)).toEqual({
    success: false,
    enabled: false,
  });
  await page.request('set-experimental-updates-enabled', true);
  expect(await page.request('get-experimental-updates-enabled')).toBe(true);
  expect(service.setChannel).toHaveBeenLastCalledWith('beta');
});

// Covers no figures at all, a finished download, more bytes than the total, and figures that make
// no sense. In the last row -1 becomes 0 and the NaN total is dropped, so the progress stays at 0.
test.each<[DownloadFigures, object]>([
  [{}, { progressPercent: 0 }],
  [
    { transferredBytes: 10, totalBytes: 10 },
    { progressPercent: 100, remainingBytes: 0 },
  ],
  [
    { transferredBytes: 30, totalBytes: 10 },
    { progressPercent: 100, remainingBytes: 0 },
  ],
  [
    { transferredBytes: -1, totalBytes: Number.NaN },
    { progressPercent: 0, transferredBytes: 0 },
  ],
])('a download with %j is at %j', (figures, expected) => {
  const offer = { version: '2', isExperimental: false, isPreview: false } as never;
  const state: UpdateState = { name: 'downloading', offer, figures };
  expect(describeUpdate(state)).toMatchObject(expected);
});
