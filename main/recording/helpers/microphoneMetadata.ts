/*
 * Turns the untyped metadata that a page sends with a microphone track into a record of usable
 * values, and adds a summary of the track's timing. Small readers each take one part and answer
 * undefined for what they can't use; withValues then drops that key, so one bad part doesn't spoil
 * the others. The chunk events and pauses that survive go on to summarizeChunkTiming, which holds
 * the distances between chunks against a threshold, once by the wall clock and once by recorded
 * time, and derives a status from both.
 */
import type {
  MicrophoneSidecarMetadata,
  RecorderChunkEvent,
  RecorderPauseInterval,
} from '../../../bridge/records/microphoneSidecar';
import { isJsonObject } from '../../ground/jsonFileStore';

const usualTimesliceMs = 250;
/**
 * Caps the two lists of gaps in the summary; the gap counts beside them still cover the whole
 * track.
 */
const reportedGaps = 10;

/**
 * A wall-clock gap carries elapsedMs, a recorded one recordedElapsedMs.
 */
interface Gap {
  index: number;
  deltaMs: number;
  elapsedMs?: number;
  recordedElapsedMs?: number;
}

/** Whether a track has gaps, and whether its pauses explain them. */
interface RecordingTimingSummary {
  /**
   * A gap in recorded time outranks the other two, whatever the pauses say.
   */
  status: 'ok' | 'pause-accounted' | 'needs-review';
  timesliceMs: number;
  thresholdMs: number;
  eventCount: number;
  pauseIntervalCount: number;
  pausedDurationMs: number;
  wallClockGapCount: number;
  recordedGapCount: number;
  maxWallClockDeltaMs: number;
  maxRecordedDeltaMs: number;
  /** Only the first ones. */
  wallClockGaps: Gap[];
  recordedGaps: Gap[];
}

/** What is kept beside a microphone track. */
interface StoredMicrophoneMetadata extends MicrophoneSidecarMetadata {
  chunkTiming?: RecordingTimingSummary;
}

const isText = (value: unknown): value is string => typeof value === 'string';
/** Whole milliseconds or bytes; undefined for what isn't a number, or a negative one. */
const count = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0 ? Math.round(value) : undefined;
/**
 * Unlike count, this lifts a negative number to 0 instead of dropping it: -5 becomes 0. What isn't
 * a number becomes null, which withValues keeps.
 */
const delta = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? Math.max(0, Math.round(value)) : null;

/** Leaves out what has no value, and answers nothing when nothing is left. */
function withValues<T extends object>(record: T): T | undefined {
  // Only undefined is left out; null, 0, false and empty text stay.
  const entries = Object.entries(record).filter(([, value]) => value !== undefined);
  return entries.length > 0 ? (Object.fromEntries(entries) as T) : undefined;
}

/**
 * Drops single entries that can't be used and keeps the order of the others. A list with no usable
 * entry becomes undefined, so its key vanishes from the metadata.
 */
function listOf<T>(value: unknown, read: (entry: Record<string, unknown>) => T | undefined) {
  if (!Array.isArray(value)) return undefined;
  const entries = value
    .filter(isJsonObject)
    .map(read)
    .filter((entry) => entry !== undefined);
  return entries.length > 0 ? entries : undefined;
}

function readChunkEvent(entry: Record<string, unknown>): RecorderChunkEvent | undefined {
  const [index, size, elapsedMs] = [entry.index, entry.size, entry.elapsedMs].map(count);
  // These three place a chunk on the timeline, so an event that lacks one is dropped as a whole.
  // The deltas may be missing.
  if (index === undefined || size === undefined || elapsedMs === undefined) return undefined;
  return withValues({
    index,
    size,
    elapsedMs,
    deltaMs: delta(entry.deltaMs),
    recordedElapsedMs: count(entry.recordedElapsedMs),
    recordedDeltaMs: delta(entry.recordedDeltaMs),
  });
}

function readPauseInterval(entry: Record<string, unknown>): RecorderPauseInterval | undefined {
  const startElapsedMs = count(entry.startElapsedMs);
  if (startElapsedMs === undefined) return undefined;
  const endElapsedMs = count(entry.endElapsedMs);
  // An end before the start is dropped but the pause stays: start 300 and end 200 leave the start
  // and the duration. An end of 0 is dropped too.
  return withValues({
    startElapsedMs,
    endElapsedMs: endElapsedMs && endElapsedMs >= startElapsedMs ? endElapsedMs : undefined,
    durationMs: count(entry.durationMs),
  });
}

function readDevice({ deviceId, groupId, label }: Record<string, unknown>) {
  if (!isText(deviceId)) return undefined;
  // Spreading false adds no key, so groupId is absent when it isn't text, while label is there in
  // any case.
  return { deviceId, ...(isText(groupId) && { groupId }), label: isText(label) ? label : '' };
}

function readTrackSettings(value: unknown): Record<string, unknown> | undefined {
  if (!isJsonObject(value)) return undefined;
  // Nested objects, lists and null are left out, so the stored settings stay flat.
  const plain = Object.entries(value).filter(([, setting]) =>
    ['boolean', 'number', 'string'].includes(typeof setting),
  );
  return withValues(Object.fromEntries(plain));
}

function readRecorder(value: unknown): MicrophoneSidecarMetadata['mediaRecorder'] {
  if (!isJsonObject(value)) return undefined;
  return withValues({
    mimeType: isText(value.mimeType) ? value.mimeType : undefined,
    audioBitsPerSecond: count(value.audioBitsPerSecond),
    timesliceMs: count(value.timesliceMs),
  });
}

function summarizeChunkTiming(
  events: readonly RecorderChunkEvent[],
  pauses: readonly RecorderPauseInterval[],
  timeslice?: number,
): RecordingTimingSummary {
  // The || also replaces a timeslice of 0, which ?? would let through. The usual 250 gives a
  // threshold of 625; timeslices up to 240 end at the lower bound of 600.
  const timesliceMs = timeslice || usualTimesliceMs;
  // A busy machine delivers two pieces at once now and then.
  const thresholdMs = Math.max(600, Math.round(timesliceMs * 2.5));
  const wallClock = events.map(({ index, deltaMs, elapsedMs }) => ({
    index,
    deltaMs: deltaMs ?? 0,
    elapsedMs,
  }));
  // Where the page sends no recorded values, the wall-clock ones take their place, so a gap then
  // counts in both lists.
  const recorded = events.map((event) => ({
    index: event.index,
    deltaMs: event.recordedDeltaMs ?? event.deltaMs ?? 0,
    recordedElapsedMs: event.recordedElapsedMs ?? event.elapsedMs,
  }));
  // A distance equal to the threshold is still no gap: at 625, a delta of 626 is the first to
  // count.
  const isGap = ({ deltaMs }: Gap) => deltaMs > thresholdMs;
  const longest = (list: Gap[]) => list.reduce((most, { deltaMs }) => Math.max(most, deltaMs), 0);
  const wallClockGaps = wallClock.filter(isGap);
  const recordedGaps = recorded.filter(isGap);
  const pausedDurationMs = pauses.reduce((sum, { durationMs = 0 }) => sum + durationMs, 0);
  // The sum of the pauses is what counts here; single pauses aren't matched to single gaps.
  const areExplained = wallClockGaps.length > 0 && pausedDurationMs > 0;
  // A chunk 2000 ms after the last by the wall clock but 250 ms in recorded time, with a pause of
  // 1750 ms, gives 'pause-accounted'. A chunk with a delta of 900 and no recorded delta gives
  // 'needs-review'.
  return {
    status: recordedGaps.length > 0 ? 'needs-review' : areExplained ? 'pause-accounted' : 'ok',
    timesliceMs,
    thresholdMs,
    eventCount: events.length,
    pauseIntervalCount: pauses.length,
    pausedDurationMs,
    wallClockGapCount: wallClockGaps.length,
    recordedGapCount: recordedGaps.length,
    maxWallClockDeltaMs: longest(wallClock),
    maxRecordedDeltaMs: longest(recorded),
    wallClockGaps: wallClockGaps.slice(0, reportedGaps),
    recordedGaps: recordedGaps.slice(0, reportedGaps),
  };
}

/** What can be used of the metadata that a page sends; undefined when there is nothing. */
export function readMicrophoneMetadata(value: unknown): StoredMicrophoneMetadata | undefined {
  if (!isJsonObject(value)) return undefined;
  // Read ahead of the record below, because its timeslice sets the threshold of the timing
  // summary.
  const mediaRecorder = readRecorder(value.mediaRecorder);
  const chunkEvents = listOf(value.chunkEvents, readChunkEvent);
  const pauseIntervals = listOf(value.pauseIntervals, readPauseInterval);
  const { browserMicrophoneProfile, requestedBrowserMicrophoneProfile } = value;
  // One of the two lists is enough for a timing summary; the other then counts as empty.
  return withValues({
    startDelayMs: count(value.startDelayMs),
    browserMicrophoneProfile: isText(browserMicrophoneProfile)
      ? browserMicrophoneProfile
      : undefined,
    requestedBrowserMicrophoneProfile: isText(requestedBrowserMicrophoneProfile)
      ? requestedBrowserMicrophoneProfile
      : undefined,
    requestedConstraints: isJsonObject(value.requestedConstraints)
      ? value.requestedConstraints
      : undefined,
    mediaTrackSettings: readTrackSettings(value.mediaTrackSettings),
    audioInputDevices: listOf(value.audioInputDevices, readDevice),
    mediaRecorder,
    chunkEvents,
    pauseIntervals,
    chunkTiming:
      chunkEvents || pauseIntervals
        ? summarizeChunkTiming(chunkEvents ?? [], pauseIntervals ?? [], mediaRecorder?.timesliceMs)
        : undefined,
  });
}
