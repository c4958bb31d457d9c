/*
 * Describes how a screen recording on macOS is made: the texts for its states, the explanation of
 * a refusal, and a plan with the helper program, its config and the files it writes. Making a plan
 * first triggers the permission prompts, then turns down the app's own windows, names the files
 * after the start time and settles on a window or a display. The helper is looked up, and in a
 * development checkout perhaps built, as the plan is put together. No recording starts here.
 */
import { join } from 'node:path';
import type { CaptureSource } from '../../../../bridge/records/recording';
import type { MainContext } from '../../../context';
import { isDevelopmentMode } from '../../../ground/directories';
import { say } from '../../../texts/say';
import { capturedProcessExclusions } from '../../../windows/hud/hudCaptureProtection';
import {
  isWindowCaptureSource,
  normalizeWindowName,
  windowHandleFromSourceId,
} from '../../captureTarget';
import { type CaptureRequest, type CaptureSystem, withoutGaps } from '../capturePlan';
import { ensureMacProgram } from '../helperPrograms';
import { explainMissingPermission } from './macPermissions';

/** The program records what the user sees of others, not itself; developers may. */
function isOwnWindow({ shell }: Pick<MainContext, 'shell'>, { id, appName }: CaptureSource) {
  // Only sources whose id starts with 'window:' can be refused; a whole screen passes even when
  // the app is visible on it.
  if (isDevelopmentMode(shell.env) || !id.startsWith('window:')) return false;
  // Both names count, as the running app's name may differ from the fixed one. The two sides go
  // through the same normalization before they are compared.
  return [shell.app.name, 'Quillary']
    .map(normalizeWindowName)
    .includes(normalizeWindowName(appName ?? ''));
}

/** macOS asks for a permission when something is first used that needs it. */
async function askForPermissions(
  { capture, permissions }: MainContext['shell'],
  { capturesMicrophone }: CaptureRequest['options'],
) {
  // The list itself isn't used; asking for it is what brings up the prompt, and a tiny thumbnail
  // keeps that cheap. A failure is swallowed, so it doesn't end the plan here.
  await capture
    .listSources({ types: ['screen'], thumbnailSize: { width: 1, height: 1 } })
    .catch(() => []);
  // The user is asked only when the microphone is wanted and not yet granted. The answer isn't
  // looked at, so a refusal doesn't stop the plan at this point.
  if (capturesMicrophone && permissions.getMediaAccessStatus('microphone') !== 'granted') {
    await permissions.askForMicrophone();
  }
}

/** The helper over ScreenCaptureKit; it writes into the recordings folder itself. */
export function createMacCapture(context: Pick<MainContext, 'shell' | 'windows'>): CaptureSystem {
  const { shell, windows } = context;
  return {
    backend: 'mac-screencapturekit',
    answersCommands: true,
    texts: {
      alreadyActive: 'A native screen recording is already active.',
      notActive: 'No native screen recording is active.',
      // The user reads these two, and may choose another language meanwhile.
      get startTimedOut() {
        return say('Timed out waiting for ScreenCaptureKit recorder to start');
      },
      get endedEarly() {
        return say('Native capture helper exited before recording started');
      },
      failedToStart: 'Failed to start native ScreenCaptureKit recording',
      failedToPause: 'Failed to pause native screen recording',
      failedToResume: 'Failed to resume native screen recording',
      failedToStop: 'Failed to stop native ScreenCaptureKit recording',
      stopTimedOut: 'Timed out waiting for ScreenCaptureKit recorder to stop',
      ended: 'Native capture helper exited',
      nothingLeft: 'No recoverable native macOS recording output was found.',
    },

    // Matches the reason against known signs of a missing permission, and answers null when none
    // fits.
    explainRefusal: (reason) => explainMissingPermission(shell, reason),

    async plan({ source, options, startedAt, folder, windowBounds }) {
      await askForPermissions(shell, options);
      if (isOwnWindow(context, source)) {
        throw new Error(say('Cannot record Quillary windows. Please select another app window.'));
      }
      const { capturesSystemAudio, capturesMicrophone } = options;
      const place = (suffix: string) => {
        const path = join(folder, `recording-${startedAt}${suffix}`);
        // The helper writes straight to the final place, so both paths are the same. With
        // startedAt 1000 the video is recording-1000.mp4 and the microphone track
        // recording-1000.mic.m4a.
        return { writtenTo: path, path };
      };
      const video = place('.mp4');
      // Null for a track that isn't wanted; its path in the config below is then undefined.
      const systemAudio = capturesSystemAudio ? place('.system.m4a') : null;
      const microphone = capturesMicrophone ? place('.mic.m4a') : null;
      const excluded = capturedProcessExclusions(
        shell.platform,
        windows.isHudHiddenFromCapture(),
        shell.app.getWindowProcessId(),
      );
      const windowId = windowHandleFromSourceId(source.id);
      // A missing display_id becomes NaN and an empty one 0. Neither is above 0, so both lead to
      // the primary screen.
      const displayId = Number(source.display_id);
      // A window target has no displayId, which is why the details at the end fall back to null
      // for it.
      const target = isWindowCaptureSource(source)
        ? {
            windowId: windowId ?? undefined,
            windowX: windowBounds?.x,
            windowY: windowBounds?.y,
            windowWidth: windowBounds?.width,
            windowHeight: windowBounds?.height,
          }
        : { displayId: displayId > 0 ? displayId : shell.screens.primary().id };
      // In a development checkout this may compile for up to two minutes, so the refusal of own
      // windows comes well before it.
      return {
        program: await ensureMacProgram(shell, 'quillary-screencapturekit-helper'),
        config: withoutGaps({
          fps: 60,
          outputPath: video.path,
          capturesSystemAudio,
          capturesMicrophone,
          excludedProcessIds: excluded.length > 0 ? excluded : undefined,
          microphoneDeviceId: options.microphoneDeviceId,
          microphoneLabel: options.microphoneLabel,
          systemAudioOutputPath: systemAudio?.path,
          microphoneOutputPath: microphone?.path,
          ...target,
        }),
        folder,
        video,
        systemAudio,
        microphone,
        details: { displayId: target.displayId ?? null },
      };
    },
  };
}
