import { basename, dirname, extname, join } from 'node:path';
import { readWebcamGaps } from '../../bridge/readWebcamGaps';
import type { RecordingSession } from '../../bridge/records/recording';
import { deleteFile } from '../ground/deleteFile';
import { isJsonObject } from '../ground/jsonFileStore';
import { normalizeLocalPath, parseJsonText } from '../ground/localPaths';
import { isPlainFile, readPlainFile } from '../ground/plainFile';
import { recordingSessionSidecarPath } from '../ground/recordingFiles';
import { writeInPlace } from '../ground/replaceFile';

/** Whole milliseconds; 0 for anything that isn't a number. */
export function roundOffset(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? Math.round(value) : 0;
}

/** As a part of a session, which only has them when there are any. */
export function pickWebcamGaps(value: unknown): Pick<RecordingSession, 'webcamGaps'> {
  const webcamGaps = readWebcamGaps(value);
  return webcamGaps.length > 0 ? { webcamGaps } : {};
}

/** A name that stays in the folder it is looked up in, also for files that come from elsewhere. */
function isBareFileName(name: string): boolean {
  return name !== '.' && name !== '..' && !/[/\\]/.test(name);
}

/** What the session file beside a video says; null without a usable one. */
export async function readRecordingSessionSidecar(video: string): Promise<RecordingSession | null> {
  const videoPath = normalizeLocalPath(video);
  if (videoPath === null) return null;
  let stored: unknown;
  try {
    stored = parseJsonText(await readPlainFile(recordingSessionSidecarPath(videoPath)));
  } catch {
    return null;
  }
  if (!isJsonObject(stored) || (stored.version !== 1 && stored.version !== 2)) return null;
  const name = typeof stored.webcamFileName === 'string' ? stored.webcamFileName.trim() : '';
  const webcamPath = join(dirname(videoPath), name);
  const hasWebcam = name !== '' && isBareFileName(name) && (await isPlainFile(webcamPath));
  return {
    videoPath,
    webcamPath: hasWebcam ? webcamPath : null,
    timeOffsetMs: roundOffset(stored.timeOffsetMs),
    ...pickWebcamGaps(stored.webcamGaps),
  };
}

/** The webcam recording that lies beside a video under its name. */
async function findWebcamCompanion(video: string): Promise<string | null> {
  const videoPath = normalizeLocalPath(video);
  if (videoPath === null) return null;
  const extension = extname(videoPath);
  const base = basename(videoPath, extension);
  if (base === '' || base.endsWith('-webcam')) return null;
  for (const candidate of new Set([extension, '.webm', '.mp4', '.mov', '.mkv', '.avi'])) {
    const path = join(dirname(videoPath), `${base}-webcam${candidate}`);
    if (await isPlainFile(path)) return path;
  }
  return null;
}

export async function resolveRecordingSession(video: string): Promise<RecordingSession | null> {
  const stored = await readRecordingSessionSidecar(video);
  if (stored) return stored;
  const videoPath = normalizeLocalPath(video);
  return videoPath === null
    ? null
    : { videoPath, webcamPath: await findWebcamCompanion(videoPath) };
}

/** The session file exists only while the recording has a webcam file. */
export async function writeRecordingSessionSidecar(session: RecordingSession): Promise<void> {
  const videoPath = normalizeLocalPath(session.videoPath);
  if (videoPath === null) return;
  const file = recordingSessionSidecarPath(videoPath);
  const webcamPath = normalizeLocalPath(session.webcamPath);
  if (webcamPath === null) {
    await deleteFile(file);
    return;
  }
  const stored = {
    version: 2,
    videoFileName: basename(videoPath),
    webcamFileName: basename(webcamPath),
    timeOffsetMs: roundOffset(session.timeOffsetMs),
    ...pickWebcamGaps(session.webcamGaps),
  };
  await writeInPlace(file, JSON.stringify(stored, null, 2));
}
