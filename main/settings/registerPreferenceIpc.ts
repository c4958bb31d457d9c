/*
 * Registers the handlers through which pages read and change what is remembered between runs, and
 * through which they run the countdown. App settings are answered synchronously by their own
 * store, while shortcuts and the countdown's delay each have a JSON file in the user data folder.
 * Recording preferences share a store with the recordings folder. Asynchronous writes go through
 * one helper that turns a failure into an answer, so a page has to look at `success` instead of
 * catching an error. The countdown is created once at registration, and its handlers share it.
 */
import { join } from 'node:path';
import type { IpcResult } from '../../bridge/records/ipcResult';
import type { Shell, ShellWindow } from '../../shell';
import type { Directories } from '../ground/directories';
import type { Ipc } from '../ground/ipc';
import { createJsonFile, isJsonObject, type JsonObject } from '../ground/jsonFileStore';
import { onPageGone } from '../ground/pageBelongings';
import type { AppSettings } from './appSettings';
import { getBrowserMicrophoneProfileConfig } from './browserMicrophoneProfile';
import { createCountdown } from './countdown';
import type { RecordingsFolder } from './recordingsFolder';

interface PreferenceContext {
  readonly shell: Shell;
  readonly ipc: Ipc;
  readonly directories: Directories;
  readonly appSettings: AppSettings;
  readonly recordingsFolder: RecordingsFolder;
}

interface PreferenceIpcOptions {
  createCountdownWindow: () => ShellWindow;
  /** Answers whether this call hid the system's cursor. */
  hideWindowsCursor?: (by: ShellWindow) => Promise<boolean>;
}

const defaultCountdownDelay = 3;

/**
 * The write is passed as a function so that whatever it throws before its first await is caught
 * here too. A rejected patch, for example, reaches the page as "TypeError: Recording preferences
 * must be a record".
 */
async function save(failure: string, write: () => Promise<void>): Promise<IpcResult> {
  try {
    await write();
    return { success: true };
  } catch (error) {
    console.error(failure, error);
    return { success: false, error: String(error) };
  }
}

function registerAppSettings({ ipc, appSettings }: PreferenceContext) {
  const isKey = (key: unknown) => typeof key === 'string' && key !== '';
  ipc.handleSync('app-settings:get', (_, key) =>
    isKey(key)
      ? { success: true, value: appSettings.readAppSetting(key) }
      : { success: false, value: null },
  );
  // A failed write is told only by `success: false`, without a reason or a log entry.
  ipc.handleSync('app-settings:set', (_, key, value) => {
    if (!isKey(key)) return { success: false };
    try {
      appSettings.writeAppSetting(key, value);
      return { success: true };
    } catch {
      return { success: false };
    }
  });
}

function registerShortcuts({ ipc, directories }: PreferenceContext) {
  const file = createJsonFile(join(directories.userData, 'shortcuts.json'));
  // A file that yields nothing is answered with null, so the page has one value to test for.
  ipc.handle('get-shortcuts', async () => (await file.read()) ?? null);
  // The change ignores the former content: a page must send all its shortcuts, since those it
  // omits are gone.
  ipc.handle('save-shortcuts', (_, shortcuts) =>
    save('Failed to save shortcuts:', () => file.change(() => shortcuts)),
  );
}

function registerRecordingPreferences({ ipc, recordingsFolder, shell }: PreferenceContext) {
  const store = recordingsFolder.preferencesStore;
  // A device id of any other type counts as not chosen.
  const textOrNothing = (value: unknown) => (typeof value === 'string' ? value : undefined);
  ipc.handle('get-recording-preferences', async () => {
    const stored = await store.read();
    // Fields are picked one by one, so the folder's own entries in the store don't reach the page.
    // Only a stored `true` switches something on: a missing value or the text "true" reads as
    // false.
    return {
      success: true,
      microphoneEnabled: stored.microphoneEnabled === true,
      microphoneDeviceId: textOrNothing(stored.microphoneDeviceId),
      systemAudioEnabled: stored.systemAudioEnabled === true,
      webcamEnabled: stored.webcamEnabled === true,
      webcamDeviceId: textOrNothing(stored.webcamDeviceId),
    };
  });
  ipc.handle('set-recording-preferences', (_, patch) =>
    save('Failed to save recording preferences:', async () => {
      // Thrown inside the helper's function, this becomes a failed answer and nothing is written.
      if (!isJsonObject(patch)) throw new TypeError('Recording preferences must be a record');
      // What is known of the recordings folders lies in the same file, but isn't a page's to set.
      const {
        recordingsDir: _folder,
        earlierRecordingsDirs: _folders,
        neededMarkedSince: _since,
        home: _home,
        ...preferences
      } = patch as JsonObject;
      await store.update(preferences);
    }),
  );
  ipc.handle('get-recording-audio-lab-config', () => getBrowserMicrophoneProfileConfig(shell.env));
}

function registerCountdown(
  { ipc, shell, directories }: PreferenceContext,
  createCountdownWindow: () => ShellWindow,
) {
  const file = createJsonFile(join(directories.userData, 'countdown-settings.json'));
  const countdown = createCountdown(ipc, createCountdownWindow, shell.capture.mayShow);
  ipc.handle('get-countdown-delay', async () => {
    const stored = (await file.read()) as { delay?: number } | null | undefined;
    // Only a missing delay gets the default: a stored 0 stays 0.
    return { success: true, delay: stored?.delay ?? defaultCountdownDelay };
  });
  ipc.handle('set-countdown-delay', (_, delay) =>
    save('Failed to save countdown delay:', () => file.change(() => ({ delay }))),
  );
  ipc.handle('start-countdown', async (asker, seconds) => {
    // Asked before the start, because the countdown's window takes the keyboard and the answer
    // would then be lost.
    const hadKeys = asker.isFocused();
    // A countdown whose asking page has gone has nobody left to answer, so it is cancelled.
    const stopWatching = onPageGone(asker, countdown.cancel);
    const result = await countdown.start(seconds);
    // Without this, the page's later closing would cancel a countdown that it didn't ask for.
    stopWatching();
    // The countdown's window had the keyboard, which would now go to some other program.
    if (result.cancelled && hadKeys && !asker.isDestroyed()) asker.focus();
    return result;
  });
  ipc.handle('cancel-countdown', () => {
    countdown.cancel();
    return { success: true };
  });
  ipc.handle('get-active-countdown', (sender) => ({
    success: true,
    seconds: countdown.secondsLeft(sender),
  }));
}

export function registerPreferenceIpc(
  context: PreferenceContext,
  { createCountdownWindow, hideWindowsCursor = async () => false }: PreferenceIpcOptions,
) {
  const { ipc, shell } = context;
  ipc.handle('app:getVersion', () => shell.app.version);
  ipc.handle('get-platform', () => shell.platform);
  // Anywhere but on Windows the answer is success and the function isn't called. On Windows
  // without a function given, the default makes it a failure.
  ipc.handle('hide-cursor', async (sender) => ({
    success: shell.platform !== 'win32' || (await hideWindowsCursor(sender)),
  }));
  registerAppSettings(context);
  registerShortcuts(context);
  registerRecordingPreferences(context);
  registerCountdown(context, createCountdownWindow);
}
