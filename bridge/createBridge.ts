/*
 * Builds the object through which a page talks to the main process. Channels from the table become
 * plain functions whose behaviour follows the channel's kind, while settings, closing, desktop
 * streams and video export get hand-written members laid over them. All of them share the one
 * connection passed in, and cloud channels end up apart under `quillary`.
 */
import { createDesktopStreamOpener } from '../shell/page/openDesktopStream';
import { type Channel, channels, cloudPrefix, memberOf } from './channels';
import { FrameWriteTracker } from './frameWriteTracker';
import type { PageConnection } from './PageConnection';
import type { Bridge, OwnMembers } from './page';
import type { AppSettingReply } from './records/settings';

type Listener = (...payload: unknown[]) => void;

function createMember(connection: PageConnection, channel: Channel) {
  switch (channels[channel].kind) {
    case 'request':
      return (...args: unknown[]) => connection.request(channel, ...args);
    case 'one-way':
      return (...args: unknown[]) => connection.post(channel, ...args);
    case 'sync':
      return (...args: unknown[]) => connection.requestSync(channel, ...args);
    case 'event':
      return (listener: Listener) => connection.subscribe(channel, listener);
  }
}

function createMembers(connection: PageConnection, names: Channel[]) {
  const members = names.flatMap((channel) => {
    const member = memberOf(channel);
    // A channel without a member name gives an empty list, which `flatMap` drops, so the page gets
    // no function for it.
    return member === null ? [] : [[member, createMember(connection, channel)]];
  });
  return Object.fromEntries(members);
}

/**
 * `requestSync` is called detached from the connection, so it must not rely on `this`.
 */
function createSettingsMembers({ requestSync }: PageConnection) {
  return {
    getAppSetting(key: string) {
      try {
        const { success, value } = requestSync('app-settings:get', key) as AppSettingReply;
        // `??` replaces only null and undefined: a stored false or 0 comes back as it is.
        return success ? (value ?? null) : null;
      } catch {
        return null;
      }
    },
    setAppSetting(key: string, value: unknown) {
      try {
        return (requestSync('app-settings:set', key, value) as AppSettingReply).success === true;
      } catch {
        return false;
      }
    },
  };
}

function createCloseGuardMember({ subscribe, post }: PageConnection) {
  return {
    onRequestSaveBeforeClose: (handler: () => boolean | Promise<boolean>) =>
      subscribe('request-save-before-close', async () => {
        let saved = false;
        try {
          // Only a literal true counts as saved. A handler that throws or rejects leaves false,
          // and the answer is posted all the same.
          saved = (await handler()) === true;
        } catch (error) {
          console.error('Saving before the window closes failed:', error);
        }
        post('save-before-close-done', saved);
      }),
  };
}

function createExportMembers(connection: PageConnection) {
  // One tracker serves every session of this bridge, so finishing or cancelling can settle writes
  // begun by either write member.
  const writes = new FrameWriteTracker(connection);
  const { request } = connection;
  return {
    nativeVideoExportWriteFrame: (sessionId: string, frameData: Uint8Array) =>
      writes.write('native-video-export-write-frame-async', sessionId, { frameData }),
    nativeVideoExportWriteFrames: (sessionId: string, frameDataList: Uint8Array[]) =>
      writes.write('native-video-export-write-frames-async', sessionId, { frameDataList }),
    async nativeVideoExportFinish(sessionId: string, ...options: unknown[]) {
      const reply = (await request('native-video-export-finish', sessionId, ...options)) as {
        success: boolean;
        error?: unknown;
      };
      const unsettled = 'Native video export session finished before all frame writes settled.';
      // Writes still waiting take the session's outcome; those answered earlier have left the
      // tracker and keep their own result.
      writes.settleSession(
        sessionId,
        reply.success
          ? { success: true }
          : { success: false, error: typeof reply.error === 'string' ? reply.error : unsettled },
      );
      return reply;
    },
    async nativeVideoExportCancel(sessionId: string) {
      try {
        return await request('native-video-export-cancel', sessionId);
      } finally {
        // Runs even when the cancel request fails, and that error still reaches the caller.
        // Waiting writes resolve with a failure instead of rejecting.
        const error = 'Native video export session was cancelled';
        writes.settleSession(sessionId, { success: false, error });
      }
    },
  };
}

/** The members are made from the channel table; only those that do more have code of their own. */
export function createBridge(connection: PageConnection): Bridge {
  const names = Object.keys(channels) as Channel[];
  const isCloud = (channel: string) => channel.startsWith(cloudPrefix);
  const own = {
    openDesktopStream: createDesktopStreamOpener(connection),
    ...createSettingsMembers(connection),
    ...createCloseGuardMember(connection),
    ...createExportMembers(connection),
  } satisfies OwnMembers & object;
  // The order matters: `own` is spread after the table's members, so it wins where both have the
  // same name.
  return {
    ...createMembers(
      connection,
      names.filter((name) => !isCloud(name)),
    ),
    ...own,
    quillary: createMembers(connection, names.filter(isCloud)),
  } as Bridge;
}
