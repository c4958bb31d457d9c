import { inputArgs } from '../ffmpeg/inputArgs';
import { adviseOnFullDisk } from '../ground/fileFailures';
import { openPlainFile } from '../ground/plainFile';
import { resolveRecordingSession } from '../projects/recordingSession';
import {
  type AudioSidecarSource,
  findAudioSidecarCandidates,
  listAudioSidecarSources,
  readAudioSidecarStartDelay,
} from '../recording/audioSidecars';
import { say } from '../texts/say';
import { type RunTool, ToolError } from './runTool';

/** A file that may hold a recording's speech. */
export interface CaptionAudioSource {
  path: string;
  /** The user reads it when it is not the recording itself. */
  label: 'recording' | 'linked webcam recording' | AudioSidecarSource['label'];
  /** By how much its sound begins after the recording. */
  startDelayMs: number;
}

export async function listCaptionAudioSources(videoPath: string): Promise<CaptionAudioSource[]> {
  const sources: CaptionAudioSource[] = [{ path: videoPath, label: 'recording', startDelayMs: 0 }];
  for (const source of listAudioSidecarSources(await findAudioSidecarCandidates(videoPath))) {
    const startDelayMs = (await readAudioSidecarStartDelay(source.path)) ?? 0;
    sources.push({ ...source, startDelayMs });
  }
  const session = await resolveRecordingSession(videoPath);
  if (session?.webcamPath) {
    sources.push({
      path: session.webcamPath,
      label: 'linked webcam recording',
      startDelayMs: session.timeOffsetMs ?? 0,
    });
  }
  return sources.filter(
    ({ path }, index) => sources.findIndex((other) => other.path === path) === index,
  );
}

/**
 * Writes the sound of the first source that has any. It begins with the recording's first picture,
 * and pauses in the file stay pauses, so that its times are the recording's.
 */
export async function extractCaptionAudio(
  runTool: RunTool,
  ffmpegPath: string,
  sources: readonly CaptionAudioSource[],
  soundPath: string,
): Promise<CaptionAudioSource> {
  const attempts: { source: CaptionAudioSource; error: unknown }[] = [];
  for (const source of sources) {
    try {
      await (await openPlainFile(source.path)).close();
      await runTool(
        ffmpegPath,
        [
          ...['-y', '-itsoffset', `${source.startDelayMs / 1000}`, ...inputArgs(source.path)],
          ...['-map', '0:a:0', '-vn', '-af', 'aresample=async=1:first_pts=0'],
          ...['-ac', '1', '-ar', '16000', '-c:a', 'pcm_s16le', soundPath],
        ],
        { limitMs: 300_000 },
      );
      return source;
    } catch (error) {
      if (error instanceof ToolError && adviseOnFullDisk(error.output)) throw error;
      attempts.push({ source, error });
    }
  }
  console.warn('[auto-captions] No audio source candidate could be extracted:', attempts);
  throw new Error(
    say(
      'No audio was found to transcribe in the saved recording file. Captions need an audio track. If this recording should have contained sound, the recording was saved without an audio stream.',
    ),
  );
}
