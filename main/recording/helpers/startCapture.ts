import type { CaptureSource, NativeRecordingOptions } from '../../../bridge/records/recording';
import type { Rect } from '../../../shell';
import { removeFiles } from './captureFiles';
import type { CaptureSystem } from './capturePlan';
import { type StartHelper, waitForEnd, waitForText } from './helperProcess';
import type { Capture } from './saveCapture';

const startMs = 12_000;

const withoutMicrophone = [
  'MICROPHONE_CAPTURE_UNAVAILABLE',
  'WARNING: Failed to initialize WASAPI mic capture',
];

/** A recording whose helper isn't at work yet. */
export interface Start {
  name: 'starting';
  /** Null until there is a helper. */
  capture: Capture | null;
  /** Its window has gone, or the next recording begins. */
  givingUp: AbortController;
  /** Settles, whatever came of it. A helper that failed or wasn't wanted any more has ended then. */
  isDone: Promise<unknown>;
}

export interface StartingSurroundings {
  startHelper: StartHelper;
  resolveFolder(): Promise<string>;
}

interface StartRequest {
  source: CaptureSource;
  options: NativeRecordingOptions;
  windowBounds: Promise<Rect | null>;
}

/** Settles when the helper records. When it doesn't, nothing is left of it. */
export async function startCapture(
  starting: Start,
  { source, options, windowBounds }: StartRequest,
  { plan: makePlan, texts }: CaptureSystem,
  { startHelper, resolveFolder }: StartingSurroundings,
): Promise<Capture> {
  const { signal } = starting.givingUp;
  signal.throwIfAborted();
  const folder = await resolveFolder();
  const plan = await makePlan({
    source,
    options,
    startedAt: Date.now(),
    folder,
    windowBounds: await windowBounds,
  });
  signal.throwIfAborted();
  const helper = startHelper(plan.program, [JSON.stringify(plan.config)], { folder });
  signal.addEventListener('abort', helper.kill);
  const capture: Capture = {
    helper,
    plan,
    source,
    hasMicrophone: plan.microphone !== null,
    isPaused: false,
    hasBegun: !options.hasCountdown,
    startedAt: 0,
    pausedAt: 0,
  };
  starting.capture = capture;
  try {
    await waitForText(helper, {
      text: 'Recording started',
      limitMs: startMs,
      timedOut: texts.startTimedOut,
      exited: (code) => helper.output.trim() || `${texts.endedEarly} (code ${code})`,
    });
    signal.throwIfAborted();
  } catch (error) {
    await waitForEnd(helper, 0);
    await removeFiles(plan).catch(() => {});
    throw error;
  } finally {
    signal.removeEventListener('abort', helper.kill);
  }
  capture.startedAt = performance.now();
  capture.hasMicrophone &&= !withoutMicrophone.some((text) => helper.output.includes(text));
  return capture;
}
