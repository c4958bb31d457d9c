/*
 * Prepares screen recording through a separate helper program for Windows. A plan first makes sure
 * that the system can run the helper, then names the files, and last turns the chosen source into
 * settings for it. For a screen, this last step asks PowerShell for the monitors, so that the
 * helper can be given Windows' own handle. The helper itself isn't started here: the plan carries
 * its program, its settings and the paths of what it writes.
 */
import { join } from 'node:path';
import type { CaptureSource } from '../../../../bridge/records/recording';
import type { Display, Environment, Shell } from '../../../../shell';
import { type RunProgram, runProgram } from '../../../ground/runProgram';
import { say } from '../../../texts/say';
import { resolveCaptureTarget } from '../../captureTarget';
import { type CaptureSystem, withoutGaps } from '../capturePlan';
import { findWindowsProgram } from '../helperPrograms';
import { listWindowsMonitors } from './windowsDesktop';

const firstBuild = 19_041;

/** Older versions of Windows can't capture without a coloured border. */
function canCapture(systemRelease: string): boolean {
  // The middle number is skipped: '10.0.19045' gives major 10 and build 19045, which passes, while
  // '10.0.18363' doesn't. A missing part counts as 0 and a part that isn't a number as NaN, and
  // both fail the comparison.
  const [major = 0, , build = 0] = systemRelease.split('.').map(Number);
  return major >= 10 && build >= firstBuild;
}

/** The helper's program, where the system can run it. */
export async function findWindowsCapture(
  shell: Pick<Shell, 'app' | 'platform' | 'release'>,
): Promise<string | null> {
  if (shell.platform !== 'win32' || !canCapture(shell.release)) return null;
  return findWindowsProgram(shell, 'wgc-capture.exe');
}

/** For tests of the launch bar's own microphone recording. */
function isBrowserMicrophoneForced(env: Environment): boolean {
  const wanted = env.QUILLARY_WINDOWS_MIC_CAPTURE?.trim().toLowerCase() ?? '';
  return ['browser', 'fallback', 'renderer'].includes(wanted);
}

async function describeTarget(
  { screens }: Pick<Shell, 'screens'>,
  source: CaptureSource,
  run: RunProgram,
) {
  const target = resolveCaptureTarget(source, screens.all(), screens.primary());
  if (target.kind === 'invalid-window') {
    throw new Error(say('Selected window is no longer available. Please choose the window again.'));
  }
  if (target.kind === 'window') {
    const { windowHandle } = target;
    return { config: { windowHandle }, details: { windowHandle } };
  }
  const { displayId, bounds } = target;
  const [x, y, width, height] = roundBounds(bounds);
  const monitors = await listWindowsMonitors(run);
  // Matched by the top left corner alone, and rounded because the list holds whole pixels: a
  // corner at 1919.6 is looked for as 1920. Without a match, or with an empty list, the target's
  // own displayId goes to the helper instead.
  const monitor = monitors.find((each) => each.x === x && each.y === y);
  return {
    config: {
      // Windows has numbers of its own for its monitors.
      displayId: monitor?.handle ?? displayId,
      displayX: x,
      displayY: y,
      displayW: width,
      displayH: height,
    },
    details: { displayId: monitor?.handle ?? displayId, displayBounds: bounds },
  };
}

/**
 * Rounded one by one, in the order in which describeTarget takes them apart.
 */
const roundBounds = ({ x, y, width, height }: Display['bounds']) =>
  [x, y, width, height].map(Math.round);

/** The helper over Windows Graphics Capture; it writes into the folder for temporary files. */
export function createWindowsCapture(
  shell: Pick<Shell, 'app' | 'platform' | 'release' | 'env' | 'screens'>,
  run: RunProgram = runProgram,
): CaptureSystem {
  return {
    backend: 'windows-wgc',
    answersCommands: false,
    texts: {
      alreadyActive: 'A native Windows screen recording is already active.',
      notActive: 'No native Windows screen recording is active.',
      startTimedOut: 'Timed out waiting for native Windows capture to start',
      endedEarly: 'Native Windows capture exited before recording started',
      failedToStart: 'Failed to start native Windows capture',
      failedToPause: 'Failed to pause native Windows capture',
      failedToResume: 'Failed to resume native Windows capture',
      failedToStop: 'Failed to stop native Windows capture',
      stopTimedOut: 'Timed out waiting for native Windows capture to stop',
      ended: 'Native Windows capture exited',
      nothingLeft: 'No recoverable native Windows recording output was found.',
    },

    async plan({ source, options, startedAt, folder }) {
      const program = await findWindowsCapture(shell);
      if (!program) throw new Error('Native Windows capture is not available on this system.');
      // Each file has two places: the helper writes into the temporary folder, and path is where
      // the file belongs in the recording's folder. The shared startedAt ties the video and its
      // sounds together by name.
      const place = (suffix: string) => ({
        writtenTo: join(shell.app.getFolder('temp'), `quillary-native-${startedAt}${suffix}`),
        path: join(folder, `recording-${startedAt}${suffix}`),
      });
      const isLeftToLaunchBar = isBrowserMicrophoneForced(shell.env);
      const video = place('.mp4');
      const systemAudio = options.capturesSystemAudio ? place('.system.wav') : null;
      // Also null when the launch bar records the microphone itself. The config then says
      // captureMic false, whereas a recording that asked for no microphone doesn't set it.
      const microphone =
        options.capturesMicrophone && !isLeftToLaunchBar ? place('.mic.wav') : null;
      const { config, details } = await describeTarget(shell, source, run);
      return {
        program,
        config: withoutGaps({
          outputPath: video.writtenTo,
          fps: 60,
          ...config,
          ...(systemAudio && {
            captureSystemAudio: true,
            audioOutputPath: systemAudio.writtenTo,
          }),
          ...(options.capturesMicrophone && { captureMic: microphone !== null }),
          ...(microphone && {
            micOutputPath: microphone.writtenTo,
            micDeviceId: options.microphoneDeviceId,
            micDeviceName: options.microphoneLabel,
          }),
        }),
        folder,
        video,
        systemAudio,
        microphone,
        details,
      };
    },
  };
}
