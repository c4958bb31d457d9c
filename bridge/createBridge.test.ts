/*
 * Runs the bridge against a connection held in memory, so that no main process is needed. Replies
 * are looked up by channel, `request` and `post` record into the one `sent` list, and `emit` plays
 * the main process by calling the subscribed listeners at once. Each test makes its own
 * connections, so recorded messages and listeners don't carry over.
 */
import { expect, test, vi } from 'vitest';
import { createBridge } from './createBridge';

/** A main process that answers with `replies` and remembers what it was told. */
function createConnection(replies: Record<string, unknown> = {}) {
  const listeners = new Map<string, Set<{ listener: (...payload: unknown[]) => void }>>();
  const sent: unknown[][] = [];
  const answer = (channel: string) => {
    // An `Error` among the replies stands for a failed call: `request` is async and rejects with
    // it, while `requestSync` throws it straight at the caller.
    if (replies[channel] instanceof Error) throw replies[channel];
    return replies[channel];
  };
  return {
    sent,
    async request(channel: string, ...args: unknown[]) {
      sent.push([channel, ...args]);
      return answer(channel);
    },
    requestSync: (channel: string) => answer(channel),
    post: (channel: string, ...args: unknown[]) => void sent.push([channel, ...args]),
    subscribe(channel: string, listener: (...payload: unknown[]) => void) {
      // The wrapper gives each subscription its own identity: a function subscribed twice is
      // called twice, and unsubscribing removes just one of the two.
      const subscription = { listener };
      listeners.set(channel, (listeners.get(channel) ?? new Set()).add(subscription));
      return () => void listeners.get(channel)?.delete(subscription);
    },
    emit(channel: string, ...payload: unknown[]) {
      for (const { listener } of listeners.get(channel) ?? []) listener(...payload);
    },
  };
}

test('members carry the arguments of their channel and bring its reply', async () => {
  const connection = createConnection({
    'app:getVersion': '1.2.3',
    'quillary:create-proxy-path': '/proxy.mp4',
  });
  const bridge = createBridge(connection);
  expect(await bridge.getAppVersion()).toBe('1.2.3');
  expect(await bridge.quillary.createProxyRenderPath()).toBe('/proxy.mp4');
  bridge.hudOverlayDrag('move', 10, 20);
  await bridge.quillary.addToPlaylist('list', 'session');
  // Skips the two requests made above, which were recorded first.
  expect(connection.sent.slice(2)).toEqual([
    ['hud-overlay-drag', 'move', 10, 20],
    ['quillary:add-to-playlist', 'list', 'session'],
  ]);

  const onAccount = vi.fn();
  bridge.quillary.onAccountChanged(onAccount);
  connection.emit('quillary:account-changed', { signedIn: false, userId: null });
  expect(onAccount).toHaveBeenCalledExactlyOnceWith({ signedIn: false, userId: null });
});

test('frame writes complete with their own answer, in whatever order the answers come', async () => {
  const connection = createConnection({
    'native-video-export-finish': { success: false, error: { odd: true } },
    'native-video-export-cancel': new Error('The main process is gone'),
  });
  const bridge = createBridge(connection);
  const bytes = new Uint8Array([1]);
  const first = bridge.nativeVideoExportWriteFrame('a', bytes);
  const second = bridge.nativeVideoExportWriteFrames('a', [bytes, bytes]);
  const leftOver = bridge.nativeVideoExportWriteFrame('a', bytes);
  const other = bridge.nativeVideoExportWriteFrame('b', bytes);
  // Single and batch writes share one count: `first` is 1, this batch 2, `leftOver` 3 and `other`
  // 4.
  expect(connection.sent[1]).toEqual([
    'native-video-export-write-frames-async',
    { sessionId: 'a', requestId: 2, frameDataList: [bytes, bytes] },
  ]);

  const answer = (requestId: unknown, success: boolean, error?: string) =>
    connection.emit('native-video-export-write-frame-result', { requestId, success, error });
  // A string id comes first, although writes are numbered; then 2 is answered before 1, so the
  // answers arrive out of order.
  answer('1', true);
  answer(2, false, 'The disk is full');
  answer(1, true);
  expect(await first).toEqual({ success: true });
  expect(await second).toEqual({ success: false, error: 'The disk is full' });

  // The reply reports a failure, yet finishing still settles what session 'a' has left, here write
  // 3.
  await bridge.nativeVideoExportFinish('a');
  expect(await leftOver).toEqual({
    success: false,
    error: 'Native video export session finished before all frame writes settled.',
  });
  // The plain string wins only while `other` is pending, which shows that finishing 'a' leaves the
  // writes of 'b' alone.
  expect(await Promise.race([other, 'still waiting'])).toBe('still waiting');

  // The caller gets the rejection, and the waiting write of 'b' is settled all the same.
  await expect(bridge.nativeVideoExportCancel('b')).rejects.toThrow('The main process is gone');
  expect(await other).toEqual({
    success: false,
    error: 'Native video export session was cancelled',
  });
});

// The handler may answer directly, through a promise, or fail; a failure has to be reported as
// `false`, so that the window still gets an answer.
test.each([
  ['saved', () => true, true],
  ['not saved', async () => false, false],
  ['failed', () => Promise.reject(new Error('No space left')), false],
])('a window that asks to be saved hears that it was %s', async (_, handler, answer) => {
  vi.spyOn(console, 'error').mockReturnValue();
  const connection = createConnection();
  const stop = createBridge(connection).onRequestSaveBeforeClose(handler);
  connection.emit('request-save-before-close');
  // The answer can come some microtasks after the event, so the check is repeated until it holds.
  await vi.waitFor(() => expect(connection.sent).toEqual([['save-before-close-done', answer]]));
  stop();
  connection.emit('request-save-before-close');
  await Promise.resolve();
  expect(connection.sent).toHaveLength(1);
});

test('settings can be asked for at any time, whatever the main process answers', () => {
  // Gives the same reply to a read and a write, and returns both results in that order.
  const ask = (reply: unknown) => {
    const bridge = createBridge(
      createConnection({ 'app-settings:get': reply, 'app-settings:set': reply }),
    );
    return [bridge.getAppSetting('theme'), bridge.setAppSetting('theme', 'dark')];
  };
  expect(ask({ success: true, value: 'dark' })).toEqual(['dark', true]);
  // A missing value is read as `null`, not `undefined`.
  expect(ask({ success: true, value: undefined })).toEqual([null, true]);
  // Without success the value is ignored, even though one came along.
  expect(ask({ success: false, value: 'dark' })).toEqual([null, false]);
  expect(ask(new Error('No answer'))).toEqual([null, false]);
});
