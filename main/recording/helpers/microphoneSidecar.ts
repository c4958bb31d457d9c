import { rename } from 'node:fs/promises';
import type { BrowserMicrophoneProfile } from '../../../bridge/records/settings';
import type { Environment } from '../../../shell';
import { describeFfmpegFailure, runFfmpegProcess } from '../../ffmpeg/ffmpegProcess';
import type { FfmpegPrograms } from '../../ffmpeg/ffmpegPrograms';
import { inputArgs } from '../../ffmpeg/inputArgs';
import { deleteFile } from '../../ground/deleteFile';
import { withoutExtension } from '../../ground/recordingFiles';
import { copyInPlace, fillInPlace, writeInPlace } from '../../ground/replaceFile';
import { hasAudioStream } from '../probeRecording';
import { appendRecordingDiagnosticsEvent } from '../recordingDiagnostics';
import { readMicrophoneMetadata } from './microphoneMetadata';

const limitMs = 120_000;

/** Silence for what a busy machine has lost. It comes first: the other filters close gaps. */
const keepInStep = 'aresample=async=1:min_hard_comp=0.05:first_pts=0';

/** By how much the filters hold the sound back: two windows of the noise filter, and the limiter. */
const filterDelaySeconds = 0.03;

/** Takes out of speech what a microphone adds to it. */
function microphoneCleanupFilters(profile: string | undefined): string {
  const withoutGainControl: BrowserMicrophoneProfile = 'no-agc';
  return [
    keepInStep,
    'adeclip=threshold=1',
    'adeclick=w=40:o=75:t=3:b=2',
    'highpass=f=85',
    'lowpass=f=9500',
    'afftdn=nr=10:nf=-45:tn=1',
    ...(profile === withoutGainControl ? ['speechnorm=p=0.92:e=12:c=2:r=0.0005:f=0.001'] : []),
    'alimiter=limit=0.92:level=0',
    `atrim=start=${filterDelaySeconds}`,
  ].join(',');
}

/** Sound files that are of no use to the editor stay, to look into a complaint. */
export function keepRecordingAudioSidecars(env: Environment): boolean {
  const wanted = env.QUILLARY_KEEP_RECORDING_AUDIO_SIDECARS?.trim().toLowerCase() ?? '';
  return ['1', 'true', 'yes', 'on'].includes(wanted);
}

interface Tools {
  env: Environment;
  programs: FfmpegPrograms;
}

async function clean(source: string, path: string, ffmpegPath: string, profile?: string) {
  for (const filters of [microphoneCleanupFilters(profile), keepInStep]) {
    const input = ['-y', '-hide_banner', '-nostdin', '-nostats', ...inputArgs(source), '-vn'];
    const output = ['-ac', '1', '-ar', '48000', '-af', filters, '-c:a', 'pcm_s16le'];
    try {
      await fillInPlace(path, async (partial) => {
        const run = await runFfmpegProcess(ffmpegPath, [...input, ...output, partial], limitMs);
        if (!run.success) throw new Error(describeFfmpegFailure(run));
      });
      return true;
    } catch (error) {
      console.error('The microphone track could not be cleaned:', error);
    }
  }
  return false;
}

/** Answers the file that holds the sound now: at worst the recorded one, as it came. */
async function convert(source: string, base: string, { programs }: Tools, profile?: string) {
  try {
    const ffmpegPath = await programs.resolveFfmpegPath();
    const path = `${base}.mic.wav`;
    if (await clean(source, path, ffmpegPath, profile)) return path;
    if (!(await hasAudioStream(source, ffmpegPath))) return null;
  } catch (error) {
    console.error('The microphone track could not be cleaned:', error);
  }
  const rawPath = `${base}.mic.webm`;
  await copyInPlace(source, rawPath);
  return rawPath;
}

/**
 * Stores a microphone track beside the recording that it belongs to, and how it was recorded beside
 * that. Answers the track's path.
 */
export async function storeMicrophoneSidecar(
  data: Uint8Array,
  videoPath: string,
  given: unknown,
  tools: Tools,
): Promise<string> {
  const base = withoutExtension(videoPath);
  const received = `${base}.mic.source.webm.tmp`;
  const kept = keepRecordingAudioSidecars(tools.env) ? `${base}.mic.source.webm` : null;
  const metadata = readMicrophoneMetadata(given);
  let path: string | null;
  try {
    await writeInPlace(received, data);
    path = await convert(received, base, tools, metadata?.browserMicrophoneProfile);
    if (path === null) throw new Error('There is no sound in the microphone track');
    if (kept) await rename(received, kept);
  } finally {
    await deleteFile(received);
  }
  if (metadata) {
    await writeInPlace(`${path}.json`, JSON.stringify(metadata)).catch((error) =>
      console.error('Failed to store microphone sidecar timing metadata:', error),
    );
  }
  const event = {
    backend: 'browser-store',
    phase: 'mic-sidecar',
    outputPath: videoPath,
    microphonePath: path,
    details: { sourceBytes: data.length, sourceWebmPath: kept, metadata },
  };
  await appendRecordingDiagnosticsEvent(videoPath, event, tools.programs).catch((error) =>
    console.error('Failed to write microphone sidecar diagnostics:', error),
  );
  return path;
}
