/*
 * Records what happened to a recording as a JSON history beside the video. Each call probes the
 * video and its sound files as they are at that moment, adds one event to those already stored and
 * writes the whole file again. The earlier events are read first, because the new content replaces
 * the old.
 */
import { stat } from 'node:fs/promises';
import type { FfmpegPrograms } from '../ffmpeg/ffmpegPrograms';
import { isJsonObject } from '../ground/jsonFileStore';
import { parseJsonText } from '../ground/localPaths';
import { readPlainFile } from '../ground/plainFile';
import { withoutExtension } from '../ground/recordingFiles';
import { writeInPlace } from '../ground/replaceFile';
import { runProgram } from '../ground/runProgram';
import { readAudioSidecarStartDelay } from './audioSidecars';
import {
  probeMediaDurationSeconds,
  probeVideoStreamDuration,
  type VideoStreamDuration,
} from './probeRecording';

const outputLimit = 12_000;

/** Keeps the end of a program's text, where it says why it stopped. */
export function truncateProcessOutput(text: string, limit = outputLimit): string {
  // With the default limit, a text of 12,005 characters loses its first 5 and gains the closing
  // note, so a shortened result is slightly longer than the limit.
  return text.length <= limit
    ? text
    : `${text.slice(-limit)}\n[quillary: truncated to last ${limit} chars]`;
}

interface MediaDescription {
  path: string;
  exists: boolean;
  sizeBytes?: number;
  containerDurationSeconds?: number;
  stream?: VideoStreamDuration | null;
  startDelayMs?: number | null;
}

interface RecordingDiagnosticsFields {
  backend: string;
  phase: string;
  outputPath?: string | null;
  systemAudioPath?: string | null;
  microphonePath?: string | null;
  expectedDurationMs?: number | null;
  error?: string;
  details?: Record<string, unknown>;
  processOutput?: string;
}

function recordingDiagnosticsPath(videoPath: string): string {
  return `${withoutExtension(videoPath)}.recording-diagnostics.json`;
}

async function readEvents(path: string): Promise<{ createdAt: unknown; events: unknown[] } | null> {
  try {
    const stored = parseJsonText(await readPlainFile(path));
    return isJsonObject(stored) && stored.version === 1 && Array.isArray(stored.events)
      ? { createdAt: stored.createdAt, events: stored.events }
      : null;
  } catch {
    // A file that is missing, unreadable or not valid JSON counts as no history, just like one of
    // another version: the next write starts a new list.
    return null;
  }
}

/**
 * Notes what happened to a recording in a file beside it. The program never reads the file; it
 * helps people who look into a problem. Answers the file's path.
 */
export async function appendRecordingDiagnosticsEvent(
  videoPath: string,
  { processOutput, ...fields }: RecordingDiagnosticsFields,
  programs: FfmpegPrograms,
): Promise<string> {
  const ffmpegPath = await programs.resolveFfmpegPath();

  async function describe(path: string): Promise<MediaDescription> {
    const status = await stat(path).catch(() => null);
    // A folder or a missing file is described without probing it.
    if (!status?.isFile()) return { path, exists: false };
    const containerDurationSeconds = await probeMediaDurationSeconds(path, ffmpegPath);
    return { path, exists: true, sizeBytes: status.size, containerDurationSeconds };
  }
  async function describeVideo(): Promise<MediaDescription> {
    const description = await describe(videoPath);
    if (!description.exists) return description;
    // The second handler covers only a rejected lookup of ffprobe and leaves the stream null. A
    // rejection from the probe itself reaches the caller.
    const stream = await Promise.resolve(programs.resolveFfprobePath()).then(
      (ffprobePath) => probeVideoStreamDuration(videoPath, ffprobePath, runProgram),
      () => null,
    );
    return { ...description, stream };
  }
  async function describeSound(path: string | null | undefined): Promise<MediaDescription | null> {
    if (!path) return null;
    return { ...(await describe(path)), startDelayMs: await readAudioSidecarStartDelay(path) };
  }

  const diagnosticsPath = recordingDiagnosticsPath(videoPath);
  const stored = await readEvents(diagnosticsPath);
  const timestamp = new Date().toISOString();
  // The program's output was taken out of the fields above, so only its shortened form gets into
  // the event. Without output the key is absent.
  const event = {
    timestamp,
    ...fields,
    ...(processOutput !== undefined && { processOutput: truncateProcessOutput(processOutput) }),
    media: {
      video: await describeVideo(),
      systemAudio: await describeSound(fields.systemAudioPath),
      microphone: await describeSound(fields.microphonePath),
    },
  };
  // The first event's time stays as createdAt. With two stored events the list grows to three, and
  // latest repeats the third.
  const content = {
    version: 1,
    createdAt: stored?.createdAt ?? timestamp,
    updatedAt: timestamp,
    videoPath,
    diagnosticsPath,
    events: [...(stored?.events ?? []), event],
    latest: event,
  };
  await writeInPlace(diagnosticsPath, JSON.stringify(content, null, 2));
  return diagnosticsPath;
}
