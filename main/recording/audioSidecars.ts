import { stat } from 'node:fs/promises';
import type { AudioFallbackPaths } from '../../bridge/records/recording';
import { isJsonObject } from '../ground/jsonFileStore';
import { parseJsonText } from '../ground/localPaths';
import { readPlainFile } from '../ground/plainFile';
import { audioSidecarSuffixes, withoutExtension } from '../ground/recordingFiles';
import { hasAudioStream } from './probeRecording';

/** A pair of separate sound files beside a recording, of which at least one holds something. */
interface AudioSidecarCandidate {
  platform: 'mac' | 'win';
  systemPath: string;
  micPath: string;
  /** The system's sound first. */
  usablePaths: string[];
}

async function isFilled(path: string): Promise<boolean> {
  const status = await stat(path).catch(() => null);
  return Boolean(status?.isFile() && status.size > 0);
}

export async function findAudioSidecarCandidates(
  videoPath: string,
): Promise<AudioSidecarCandidate[]> {
  const base = withoutExtension(videoPath);
  const candidates: AudioSidecarCandidate[] = [];
  for (const { platform, system, microphone } of audioSidecarSuffixes) {
    const [systemPath, micPath] = [base + system, base + microphone];
    const usablePaths: string[] = [];
    for (const path of [systemPath, micPath]) if (await isFilled(path)) usablePaths.push(path);
    if (usablePaths.length > 0) candidates.push({ platform, systemPath, micPath, usablePaths });
  }
  return candidates;
}

export interface AudioSidecarSource {
  path: string;
  label: 'microphone audio sidecar' | 'system audio sidecar';
}

/** Speech is likelier on the microphone, so it comes first. */
export function listAudioSidecarSources(
  candidates: readonly AudioSidecarCandidate[],
): AudioSidecarSource[] {
  return candidates.flatMap(({ systemPath, micPath, usablePaths }) => {
    const sources: AudioSidecarSource[] = [
      { path: micPath, label: 'microphone audio sidecar' },
      { path: systemPath, label: 'system audio sidecar' },
    ];
    return sources.filter(({ path }) => usablePaths.includes(path));
  });
}

/** By how many milliseconds a separate sound starts after its video; null when nothing says so. */
export async function readAudioSidecarStartDelay(audioPath: string): Promise<number | null> {
  try {
    const stored = parseJsonText(await readPlainFile(`${audioPath}.json`));
    const delay = isJsonObject(stored) ? stored.startDelayMs : null;
    return typeof delay === 'number' && Number.isFinite(delay) && delay >= 0
      ? Math.round(delay)
      : null;
  } catch {
    return null;
  }
}

/** Which files together carry all of a recording's sound, and none of it twice. */
function choosePaths(
  videoPath: string,
  videoHasSound: boolean,
  candidates: readonly AudioSidecarCandidate[],
): string[] {
  if (!videoHasSound) return candidates.flatMap(({ usablePaths }) => usablePaths);

  const has = (platform: 'mac' | 'win', file: 'systemPath' | 'micPath') =>
    candidates.some((each) => each.platform === platform && each.usablePaths.includes(each[file]));
  const microphones = candidates
    .filter(({ micPath, usablePaths }) => usablePaths.includes(micPath))
    .map(({ micPath }) => micPath);
  // Elsewhere than on macOS, the video holds the system's sound alone.
  const isMix = candidates.some(({ platform }) => platform === 'mac') && !has('win', 'systemPath');
  if (!isMix) return microphones.length > 0 ? [videoPath, ...microphones] : [];

  const mixed = candidates
    .filter(({ platform }) => platform === 'mac')
    .flatMap(({ usablePaths }) => usablePaths);
  // The launch bar stores what the helper couldn't record under the name that Windows has for it.
  return has('mac', 'micPath') ? mixed : [...mixed, ...microphones];
}

/** The files that carry a recording's sound; none when the video alone does. */
export async function resolveAudioFallbackPaths(
  videoPath: string,
  ffmpegPath: string,
): Promise<AudioFallbackPaths> {
  const candidates = await findAudioSidecarCandidates(videoPath);
  if (candidates.length === 0) return { paths: [], startDelayMsByPath: {} };
  const videoHasSound = await hasAudioStream(videoPath, ffmpegPath);
  const paths = choosePaths(videoPath, videoHasSound, candidates);
  const startDelayMsByPath: Record<string, number> = {};
  for (const path of paths) {
    const delay = await readAudioSidecarStartDelay(path);
    if (delay !== null) startDelayMsByPath[path] = delay;
  }
  return { paths, startDelayMsByPath };
}
