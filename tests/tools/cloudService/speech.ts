import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** The voices that FFmpeg brings, as the service lists them. */
export const voices = [
  { id: 'slt', name: 'Grace', gender: 'female', accent: 'American', isDefault: true },
  { id: 'rms', name: 'Martin', gender: 'male', accent: 'American' },
  { id: 'awb', name: 'Ewan', gender: 'male', accent: 'Scottish' },
  { id: 'kal', name: 'Robot', gender: null, accent: null },
];

/** Reads a text aloud; answers an MP3 file. */
export async function speak(text: string, voice: string): Promise<Buffer> {
  const known = voices.some(({ id }) => id === voice) ? voice : 'slt';
  // The text becomes an option of a filter, so signs that mean something there are left out. They can't be
  // heard anyway.
  const words = text.replace(/[^\p{L}\p{N}.,!? \n]/gu, ' ').replace(/,/g, '\\,');
  const { stdout } = await run(
    'ffmpeg',
    ['-v', 'error', '-f', 'lavfi', '-i', `flite=text='${words}':voice=${known}`].concat([
      '-af',
      'aresample=44100',
      '-b:a',
      '96k',
      '-f',
      'mp3',
      '-',
    ]),
    { encoding: 'buffer', maxBuffer: 64 * 2 ** 20 },
  );
  return stdout;
}

interface VideoFacts {
  seconds: number;
  hasSound: boolean;
}

export async function examine(file: string): Promise<VideoFacts> {
  const fields = ['-show_entries', 'format=duration:stream=codec_type', '-of', 'json'];
  const { stdout } = await run('ffprobe', ['-v', 'error', ...fields, file]);
  const { format, streams } = JSON.parse(stdout) as {
    format: { duration?: string };
    streams: { codec_type: string }[];
  };
  return {
    seconds: Number(format.duration) || 10,
    hasSound: streams.some((stream) => stream.codec_type === 'audio'),
  };
}

/** One picture of a video as a JPEG file. */
export async function takePicture(file: string, seconds: number): Promise<Buffer> {
  const { stdout } = await run(
    'ffmpeg',
    ['-v', 'error', '-ss', String(seconds), '-i', file, '-frames:v', '1', '-f', 'mjpeg', '-'],
    { encoding: 'buffer', maxBuffer: 64 * 2 ** 20 },
  );
  return stdout;
}
