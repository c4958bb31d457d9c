import { basename } from 'node:path';
import { toMonotonicMs } from '../../../bridge/monotonicTime';
import type {
  CaptureSource,
  CursorInteractionType,
  CursorTelemetrySample,
} from '../../../bridge/records/recording';
import type { MouseButtonEvent, Point, Shell, Size, Unsubscribe } from '../../../shell';
import { windowHandleFromSourceId } from '../captureTarget';
import type { PendingCursorTelemetry } from '../finalizeRecording';
import type { WindowBoundsTracking } from '../windowBoundsTracking';
import {
  type CursorJournal,
  openCursorJournal,
  removeCursorJournal,
  restoreTelemetry,
} from './cursorJournal';
import { maxCursorSamples, writeCursorSamples } from './cursorSamples';
import { cursorTypeOf } from './cursorTypeOf';
import { findCapturedArea, isInside, measurePointer } from './measurePointer';
import { thinOutMoves } from './thinOutMoves';

const samplePeriodMs = 33;
const doubleClickMs = 350;
const doubleClickDistance = 0.04;
/** Longer ago, the mouse has stood still or the hook has died. */
const hookPositionLastsMs = 1000;
/** So that a long recording is thinned out now and then, and not with every sample. */
const thinnedCount = maxCursorSamples * 0.75;

/** What the pointer does in the picture while a recording runs, on the recording's own clock. */
export interface CursorTelemetry extends PendingCursorTelemetry {
  /** The recording may have begun a moment ago. */
  startTelemetry(startedAt: number): void;
  stopTelemetry(): void;
  /** The samples of the running recording, or of the one that is about to begin, are kept there. */
  keepBeside(videoPath: string): void;
  /** The user has the recording, or doesn't want it. */
  removeJournal(videoPath: string): Promise<void>;
  /** Both take the time at which the recorder itself was told. */
  pauseCursorClock(epochMs: number): void;
  resumeCursorClock(epochMs: number): void;
  /** Samples that aren't stored yet: the disk was full, or nobody was left to do it. Tries to store them. */
  rescueUnsavedSamples(videoPath: string): Promise<CursorTelemetrySample[]>;
}

/** Its times are by `performance.now()`. */
interface Run {
  /** Another one may be chosen while this one is recorded. */
  source: CaptureSource | null;
  startedAt: number;
  pausedMs: number;
  pausedAt: number | null;
  samples: CursorTelemetrySample[];
  journal: CursorJournal | null;
  lastLeftClick: CursorTelemetrySample | null;
  hookPosition: { point: Point; at: number } | null;
  /** The picture keeps the size that the window or the display had at first. */
  pictureSize: Size | null;
  stop(): void;
}

/** Calls at a steady rate; periods that were missed are left out, not made up for. */
function repeat(action: () => void): Unsubscribe {
  let dueAt = performance.now() + samplePeriodMs;
  let timer = setTimeout(tick, samplePeriodMs);
  function tick() {
    action();
    const now = performance.now();
    dueAt = (now - dueAt > samplePeriodMs ? now : dueAt) + samplePeriodMs;
    timer = setTimeout(tick, Math.max(1, dueAt - now));
  }
  return () => clearTimeout(timer);
}

function clockOf({ startedAt, pausedMs, pausedAt }: Run, time = performance.now()): number {
  const now = Math.max(startedAt, time);
  const runningPause = pausedAt === null ? 0 : Math.max(0, now - pausedAt);
  return Math.max(0, Math.round(now - startedAt - pausedMs - runningPause));
}

const pressTypes: Record<number, CursorInteractionType> = { 2: 'right-click', 3: 'middle-click' };

interface TelemetrySurroundings {
  getSelectedSource(): CaptureSource | null;
  windowBounds: WindowBoundsTracking;
  /** A press on the launch bar controls the program, and is no click in the take. */
  isOnLaunchBar(point: Point): boolean;
}

export function createCursorTelemetry(
  shell: Pick<Shell, 'platform' | 'screens' | 'pointer' | 'capture'>,
  { getSelectedSource, windowBounds, isOnLaunchBar }: TelemetrySurroundings,
): CursorTelemetry {
  const { platform, screens, pointer, capture } = shell;
  let run: Run | null = null;
  /** What waits for its video; the samples outlive the recording. */
  let pending: CursorTelemetrySample[] = [];
  /** The video that they belong to, once it is known. */
  let pendingVideo: string | null = null;
  let hasReportedHook = false;
  let recordedVideo: string | null = null;
  /** By the names of their videos: only those have to wait for a disk that doesn't answer. */
  const closingJournals = new Map<string, Promise<void>>();

  function currentPointer({ hookPosition }: Run): Point {
    // Each question also asks the system anew, so the answer is right only while it is asked all the time.
    const position = pointer.getPosition();
    if (!hookPosition || performance.now() - hookPosition.at > hookPositionLastsMs) return position;
    const scale = screens.primary().scaleFactor || 1;
    return { x: hookPosition.point.x / scale, y: hookPosition.point.y / scale };
  }

  /** Answers null when the pointer can't be placed in the picture. */
  function addSample(current: Run, interactionType: CursorInteractionType) {
    // In a pause, too: the first answer after it would be as old as the last question.
    const point = currentPointer(current);
    if (current.pausedAt !== null) return null;
    const { source } = current;
    const bounds = windowBounds.trackedWindowBounds();
    const timeMs = clockOf(current);
    // Where no system tells the place of the recorded window, the whole display is used.
    if (source?.id.startsWith('window:') && bounds === undefined) return null;

    const area = findCapturedArea(shell, source, bounds ?? null, point);
    const isPress = interactionType !== 'move' && interactionType !== 'mouseup';
    const isShown = isInside(point, area);
    // A click outside of the picture would be drawn at its edge, where nothing was pressed.
    if (isPress && !isShown) return null;
    // Without its place, a window is measured against the display, whose size isn't that of the picture.
    if (bounds !== null) current.pictureSize ??= area;
    const sample: CursorTelemetrySample = {
      timeMs,
      ...measurePointer(point, area, current.pictureSize ?? area),
      interactionType,
      cursorType: isShown ? cursorTypeOf(pointer.getCursorName()) : 'not-allowed',
    };
    current.samples.push(sample);
    current.journal?.add(sample);
    if (current.samples.length > maxCursorSamples) {
      current.samples = thinOutMoves(current.samples, thinnedCount);
    }
    return sample;
  }

  /** Null when it isn't part of what is shown. */
  function addPress(current: Run, button: number): CursorTelemetrySample | null {
    if (isOnLaunchBar(currentPointer(current))) return null;
    const type = pressTypes[button];
    const sample = addSample(current, type ?? 'click');
    if (type || !sample) return sample;
    const last = current.lastLeftClick;
    const isDouble =
      last !== null &&
      sample.timeMs - last.timeMs <= doubleClickMs &&
      Math.hypot(sample.cx - last.cx, sample.cy - last.cy) <= doubleClickDistance;
    if (isDouble) sample.interactionType = 'double-click';
    current.lastLeftClick = sample;
    return sample;
  }

  /** Another program's window that lies over the recorded one isn't in the picture. */
  async function withdrawIfElsewhere(current: Run, press: CursorTelemetrySample) {
    const window = windowHandleFromSourceId(current.source?.id);
    if (window === null || (await capture.isPointerOn(window))) return;
    press.interactionType = 'move';
    if (current.lastLeftClick === press) current.lastLeftClick = null;
  }

  function followMouse(current: Run): Unsubscribe {
    const noticePosition = (point: Point) => {
      // Only on Linux does the hook report pixels of the screen.
      if (platform === 'linux') current.hookPosition = { point, at: performance.now() };
    };
    let press: CursorTelemetrySample | null = null;
    return pointer.watchMouse({
      onButton({ type, button, position }: MouseButtonEvent) {
        noticePosition(position);
        if (type === 'down') {
          press = addPress(current, button);
          if (press) withdrawIfElsewhere(current, press).catch(() => {});
        } else if (press && press.interactionType !== 'move') addSample(current, 'mouseup');
      },
      onMove: noticePosition,
      onError(error) {
        if (!hasReportedHook) console.error('Clicks are missing in the cursor telemetry:', error);
        hasReportedHook = true;
      },
    });
  }

  /** The samples that wait for a recording that has ended. What is followed next belongs to another one. */
  function endRecording(videoPath: string): CursorTelemetrySample[] {
    if (recordedVideo === videoPath) recordedVideo = null;
    // One whose folder was renamed meanwhile is saved elsewhere, but keeps its name.
    const isIts = pendingVideo !== null && basename(pendingVideo) === basename(videoPath);
    return isIts ? pending : [];
  }

  async function restore(videoPath: string) {
    await closingJournals.get(basename(videoPath));
    return restoreTelemetry(videoPath);
  }

  async function flushCursorTelemetry(videoPath: string) {
    pendingVideo ??= videoPath;
    const samples = endRecording(videoPath);
    if (samples.length === 0) return void (await restore(videoPath));
    await writeCursorSamples(videoPath, samples);
    // The next recording may have begun meanwhile.
    if (pending === samples) pending = [];
  }

  function keepBeside(videoPath: string) {
    recordedVideo = videoPath;
    if (run) run.journal ??= openCursorJournal(videoPath, run.samples);
    // On a slow disk the file may begin after its recording has ended.
    else pendingVideo ??= videoPath;
  }

  async function removeJournal(videoPath: string) {
    await closingJournals.get(basename(videoPath));
    if (endRecording(videoPath).length === 0) await removeCursorJournal(videoPath);
  }

  function stopTelemetry() {
    if (!run) return;
    run.stop();
    const { journal } = run;
    if (journal) closingJournals.set(basename(journal.videoPath), journal.close());
    windowBounds.stopWindowBoundsTracking();
    [pending, pendingVideo] = [run.samples, recordedVideo];
    recordedVideo = null;
    run = null;
  }

  return {
    startTelemetry(startedAt) {
      stopTelemetry();
      pending = [];
      pendingVideo = null;
      if (capture.asksUser) return;
      const source = getSelectedSource();
      windowBounds.startWindowBoundsTracking(source);
      const current: Run = {
        source,
        startedAt: toMonotonicMs(startedAt),
        pausedMs: 0,
        pausedAt: null,
        samples: [],
        journal: null,
        lastLeftClick: null,
        hookPosition: null,
        pictureSize: null,
        stop() {
          stopSampling();
          stopFollowing();
        },
      };
      run = current;
      const first = addSample(current, 'move');
      if (recordedVideo !== null) keepBeside(recordedVideo);
      const stopSampling = repeat(() => {
        const sample = addSample(current, 'move');
        if (!first || !sample || current.samples[1] !== sample) return;
        // Some devices move the pointer without a word. It was asked for only with the first sample.
        Object.assign(first, { cx: sample.cx, cy: sample.cy });
      });
      const stopFollowing = followMouse(current);
    },
    stopTelemetry,
    keepBeside,
    removeJournal,

    pauseCursorClock(epochMs) {
      if (!run || run.pausedAt !== null) return;
      // The recorder paused a moment ago, so samples from after that moment are dropped.
      const pausedAt = toMonotonicMs(epochMs);
      const end = clockOf(run, pausedAt);
      run.samples = run.samples.filter(({ timeMs }) => timeMs <= end);
      run.pausedAt = pausedAt;
    },
    resumeCursorClock(epochMs) {
      if (!run || run.pausedAt === null) return;
      run.pausedMs += Math.max(0, toMonotonicMs(epochMs) - run.pausedAt);
      run.pausedAt = null;
      addSample(run, 'move');
    },

    flushCursorTelemetry,
    async rescueUnsavedSamples(videoPath) {
      const samples = endRecording(videoPath);
      if (samples.length === 0) return restore(videoPath);
      await flushCursorTelemetry(videoPath).catch(() => {});
      return samples;
    },
  };
}
